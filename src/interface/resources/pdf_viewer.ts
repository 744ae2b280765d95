/** Whether the browser shows PDFs in its pages. Some administrators have another program open them. */
export const hasPdfViewer = (): boolean => globalThis.navigator?.pdfViewerEnabled !== false;

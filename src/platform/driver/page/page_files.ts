export interface PageFile {
  name: string;
}

interface PageDataTransfer {
  files: ArrayLike<PageFile>;
  types: readonly string[];
  items: { add(file: PageFile): void };
  getData(type: string): string;
  setData(type: string, value: string): void;
}

interface PageElement {
  type?: string;
  files?: ArrayLike<PageFile>;
  dispatchEvent(event: object): void;
}

interface PageEvent {
  isTrusted: boolean;
  dataTransfer?: PageDataTransfer;
  composedPath(): PageElement[];
  preventDefault(): void;
  stopImmediatePropagation(): void;
}

/** The members of a page's global object that the script uses; host code compiles without the browser's types. */
export interface FileGlobals {
  Event: new (name: string, options: object) => object;
  DragEvent: new (name: string, options: object) => object;
  DataTransfer: new () => PageDataTransfer;
  addEventListener(name: string, listener: (event: PageEvent) => void, options: { capture: true }): void;
}

/**
 * Learns the paths of all files that the page gets, and answers the function that names them. A page asks for
 * paths at once, but only the host can find them out: so the events that bring files wait for it and then
 * happen again.
 *
 * The page runs this function from its source text, so it may use nothing from outside itself.
 */
export function watchFiles(
  page: FileGlobals,
  findPaths: (files: PageFile[]) => Promise<string[]>,
): (file: object) => string {
  const paths = new WeakMap<object, string>();

  async function holdBack(event: PageEvent, files: PageFile[], repeat: () => void): Promise<void> {
    event.stopImmediatePropagation();
    event.preventDefault();
    const found = await findPaths(files);
    files.forEach((file, index) => {
      paths.set(file, found[index] ?? '');
    });
    repeat();
  }

  page.addEventListener(
    'drop',
    (event) => {
      const { dataTransfer } = event;
      const files = Array.from(dataTransfer?.files ?? []);
      if (!event.isTrusted || !dataTransfer || files.length === 0) return;
      // The original is empty as soon as its event is over.
      const copy = new page.DataTransfer();
      for (const type of dataTransfer.types)
        if (type !== 'Files') copy.setData(type, dataTransfer.getData(type));
      for (const file of files) copy.items.add(file);
      const [target] = event.composedPath();
      const members: Record<string, unknown> = {};
      for (const name in event) members[name] = event[name as keyof PageEvent];
      void holdBack(event, files, () =>
        target?.dispatchEvent(new page.DragEvent('drop', { ...members, dataTransfer: copy })),
      );
    },
    { capture: true },
  );

  for (const name of ['input', 'change']) {
    page.addEventListener(
      name,
      (event) => {
        const [target] = event.composedPath();
        const files = Array.from(target?.files ?? []);
        if (!event.isTrusted || target?.type !== 'file' || files.length === 0) return;
        void holdBack(event, files, () =>
          target.dispatchEvent(new page.Event(name, { bubbles: true, composed: name === 'input' })),
        );
      },
      { capture: true },
    );
  }

  return (file) => {
    const path = paths.get(file);
    if (!path) throw new Error('This file has no path.');
    return path;
  };
}

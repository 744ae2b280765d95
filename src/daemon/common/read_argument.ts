/** Has the daemon's program read a Word, Excel or PowerPoint file from its standard input, and do nothing else. */
export const READ_ARGUMENT = '--read-document';

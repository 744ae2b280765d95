import { randomUUID } from 'node:crypto';
import type { CDPSession } from 'puppeteer-core';

export interface FileFieldOptions {
  isMultiple: boolean;
  /** Without dots; empty for files of every kind. */
  extensions: string[];
}

/** The paths of the files in an array of the page, which only the browser knows. */
export async function readFilePaths(session: CDPSession, objectId: string): Promise<string[]> {
  const { result } = await session.send('Runtime.getProperties', { objectId, ownProperties: true });
  const files = result.filter(({ name }) => /^\d+$/.test(name));
  return Promise.all(
    files.map(async ({ value }) => {
      const { path } = await session.send('DOM.getFileInfo', { objectId: value?.objectId ?? '' });
      return path;
    }),
  );
}

const choosingSessions = new WeakSet<CDPSession>();

/**
 * Opens the browser's own dialog for files, by a field that stays out of the page. Nothing chosen is no path. The dialog
 * stays in front of its window, so that nobody needs a second one beside it; the browser would open that afterwards.
 */
export async function chooseByFileField(session: CDPSession, options: FileFieldOptions): Promise<string[]> {
  if (choosingSessions.has(session)) return [];
  choosingSessions.add(session);
  try {
    return await openFileField(session, options);
  } finally {
    choosingSessions.delete(session);
  }
}

async function openFileField(
  session: CDPSession,
  { isMultiple, extensions }: FileFieldOptions,
): Promise<string[]> {
  const objectGroup = randomUUID();
  // The reference keeps the field while nothing in the page does.
  const field = await session.send('Runtime.evaluate', {
    expression: "document.createElement('input')",
    objectGroup,
  });
  try {
    const accept = extensions.map((extension) => `.${extension}`).join();
    const { result } = await session.send('Runtime.callFunctionOn', {
      objectId: field.result.objectId,
      functionDeclaration: `function (settings) {
        Object.assign(this, settings);
        return new Promise((resolve) => {
          this.onchange = this.oncancel = () => resolve([...this.files]);
          this.click();
        });
      }`,
      arguments: [{ value: { type: 'file', multiple: isMultiple, accept } }],
      awaitPromise: true,
      userGesture: true,
      objectGroup,
    });
    return await readFilePaths(session, result.objectId ?? '');
  } finally {
    session.send('Runtime.releaseObjectGroup', { objectGroup }).catch(() => undefined);
  }
}

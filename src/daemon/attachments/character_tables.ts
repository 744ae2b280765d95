/// <reference types="vite/types/importMeta.d.ts" />

// Those of the version that `unpdf` is made of.
const tables = import.meta.glob<string>('/node_modules/pdfjs-dist/cmaps/*', {
  query: '?url&inline',
  import: 'default',
  eager: true,
});

/** What the codes of a font mean that a document names and doesn't hold, as Chinese ones often do. */
export function readCharacterTable(name: string): Uint8Array {
  const table = tables[`/node_modules/pdfjs-dist/cmaps/${name}`];
  if (!table) throw new Error(`There is no table ${name}.`);
  return Buffer.from(table.slice(table.indexOf(',') + 1), 'base64');
}

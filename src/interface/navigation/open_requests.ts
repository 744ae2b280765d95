// Anyone may ask the window to show an entity or a file; the screen or side panel that knows it answers.

export const OPEN_ENTITY_EVENT = 'tessarin:open-entity-ref';
export const OPEN_PREVIEW_EVENT = 'tessarin:open-sidepanel-preview';

const announce = (type: string, detail: object) =>
  window.dispatchEvent(new CustomEvent(type, { detail, cancelable: true }));

export function openEntity(kind: string, id: string, title?: string): void {
  announce(OPEN_ENTITY_EVENT, { kind, id, ...(title !== undefined && { title }) });
}

export function openPreview(target: object): void {
  announce(OPEN_PREVIEW_EVENT, target);
}

type MenuKey = Pick<
  KeyboardEvent,
  'key' | 'repeat' | 'ctrlKey' | 'metaKey' | 'shiftKey' | 'altKey' | 'preventDefault'
>;

/** The keys by which people open a window's menu: F10, and Alt when it is pressed and let go alone. */
export function createMenuKeys(open: () => void, isMac: boolean) {
  let isAltAlone = false;
  return {
    press(event: MenuKey): void {
      const isPlain = !event.ctrlKey && !event.metaKey && !event.shiftKey;
      isAltAlone = !isMac && event.key === 'Alt' && isPlain && !event.repeat;
      if (event.key !== 'F10' || !isPlain || event.altKey) return;
      event.preventDefault();
      open();
    },

    release(event: MenuKey): void {
      if (event.key !== 'Alt' || !isAltAlone) return;
      isAltAlone = false;
      event.preventDefault();
      open();
    },

    /** Alt also takes part in what the mouse and the window system do. */
    forget(): void {
      isAltAlone = false;
    },
  };
}

export function installMenuKeys(page: Window, open: () => void, isMac: boolean): () => void {
  const keys = createMenuKeys(open, isMac);
  const listening = new AbortController();
  const { signal } = listening;
  page.addEventListener('keydown', keys.press, { signal });
  page.addEventListener('keyup', keys.release, { signal });
  // Also of clicks that somebody keeps for himself.
  for (const name of ['pointerdown', 'wheel', 'blur'])
    page.addEventListener(name, keys.forget, { signal, capture: true });
  return () => listening.abort();
}

/** For layers that belong to the page: they stay off the window's rail and header. */
export const pageArea = (): Element | Element[] => document.querySelector('main') ?? [];

import { atom, readonlyType } from 'nanostores';

/** The menu's corner, in the window's pixels. */
interface MenuPlace {
  left: number;
  top: number;
}

const place = atom<MenuPlace | null>(null);

/** Set while the application's menu is open. */
export const applicationMenuPlace = readonlyType(place);

export function closeApplicationMenu(): void {
  place.set(null);
}

/** Opens below the menu's button, where the window shows one. */
export function toggleApplicationMenu(): void {
  const button = document.querySelector('[data-testid="window-menu"]');
  const { left, bottom } = button?.getBoundingClientRect() ?? { left: 8, bottom: 8 };
  place.set(place.get() ? null : { left, top: bottom });
}

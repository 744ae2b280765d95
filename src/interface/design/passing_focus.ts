/**
 * Lets an area have the focus only while it has it: by a press, and by whoever gives it the focus. Were it able to have it at
 * all times, screen readers would lead the focus there from each text that they read in it, and lose their place.
 */
export function allowPassingFocus(area: HTMLElement | null): (() => void) | undefined {
  if (!area) return;
  const allow = () => {
    area.tabIndex = -1;
  };
  // An area keeps the focus while another window has the keyboard.
  const endUnused = () => {
    if (document.activeElement !== area) area.removeAttribute('tabindex');
  };
  const press = () => {
    allow();
    // By then the browser has given the focus to what was pressed.
    setTimeout(endUnused);
  };
  // To the browser an area that scrolls is a stop on the way, as long as it holds none and isn't named as none.
  const step = ({ key }: KeyboardEvent) => {
    if (key === 'Tab') press();
  };
  // Also menus and dialogs give it back what they have taken from it.
  area.focus = (options) => {
    allow();
    HTMLElement.prototype.focus.call(area, options);
  };
  area.addEventListener('mousedown', press, true);
  area.addEventListener('blur', endUnused);
  window.addEventListener('keydown', step, true);
  return () => {
    window.removeEventListener('keydown', step, true);
    area.removeEventListener('mousedown', press, true);
    area.removeEventListener('blur', endUnused);
  };
}

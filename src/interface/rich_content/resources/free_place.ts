const PRESSED = 'a, button, input, summary, textarea';
/** Of a link at least so much touches its buttons, for the pointer to get there. */
const LEAST_TOUCH = 16;

/** A table scrolls as soon as anything reaches beyond it; other texts have room above and below them. */
function findRoom(link: Element) {
  const table = link.closest('.markdown-table');
  const element = table ?? link.closest('.markdown') ?? document.body;
  const { x, y } = element.getBoundingClientRect();
  const [left, top] = [x + element.clientLeft, y + element.clientTop];
  return {
    left,
    right: left + element.clientWidth,
    top: table ? top : Number.NEGATIVE_INFINITY,
    bottom: table ? top + element.clientHeight : Number.POSITIVE_INFINITY,
  };
}

/**
 * Puts the buttons of a link beside it, or below or above it where something else that can be pressed is in the way. Closed
 * in by others, they stay on the link itself, unseen until the keyboard comes to them.
 */
export function placeButtons(link: Element, buttons: HTMLElement): void {
  buttons.style.translate = '';
  const { left, right, top, bottom } = link.getBoundingClientRect();
  const { width, height, x: homeX, y: homeY } = buttons.getBoundingClientRect();
  const room = findRoom(link);
  const others = [...document.querySelectorAll(PRESSED)]
    .filter((other) => other !== link && !other.closest('.resource-chip-actions'))
    .map((other) => other.getBoundingClientRect());
  const lines = [bottom, top - height];
  const places = [
    { x: right, y: (top + bottom - height) / 2 },
    ...lines.flatMap((y) => [left, right - width, right - LEAST_TOUCH].map((x) => ({ x, y }))),
    { x: left - width, y: (top + bottom - height) / 2 },
  ];
  const free = places.find(
    ({ x, y }) =>
      x >= room.left &&
      x + width <= room.right &&
      y >= room.top &&
      y + height <= room.bottom &&
      !others.some(
        (other) => x < other.right && x + width > other.left && y < other.bottom && y + height > other.top,
      ),
  );
  if (free) buttons.style.translate = `${free.x - homeX}px ${free.y - homeY}px`;
  buttons.toggleAttribute('data-closed-in', !free);
}

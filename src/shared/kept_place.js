// Plain JavaScript: the interface uses it, and the page of the daemon that shows texts has it written into it.

/** The texts in an element, with their places in all of it. Numbers of lines and the like are no words. */
function readWords(root) {
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT, (node) => {
    if (node.nodeType === Node.TEXT_NODE) return NodeFilter.FILTER_ACCEPT;
    return node.ariaHidden === 'true' ? NodeFilter.FILTER_REJECT : NodeFilter.FILTER_SKIP;
  });
  const nodes = [];
  let text = '';
  while (walker.nextNode()) {
    if (text !== '' && !text.endsWith('\n')) text += '\n';
    nodes.push({ node: walker.currentNode, start: text.length });
    text += walker.currentNode.data;
  }
  return { text, nodes };
}

/** The node and offset at which a place in the words lies. */
function pointAt({ nodes }, place) {
  let [low, high] = [0, nodes.length - 1];
  while (low < high) {
    const middle = Math.ceil((low + high) / 2);
    if (nodes[middle].start <= place) low = middle;
    else high = middle - 1;
  }
  const { node, start } = nodes[low];
  return [node, Math.min(place - start, node.data.length)];
}

/** Where the words within a range begin and end. */
function placesOf({ nodes }, { startContainer, startOffset, endContainer, endOffset }) {
  const point = new Range();
  const isBefore = (node, container, offset) => {
    point.setStart(container, offset);
    return point.comparePoint(node, 0) < 0;
  };
  const first = nodes.find(
    ({ node }) => node === startContainer || !isBefore(node, startContainer, startOffset),
  );
  const last = nodes.findLast(({ node }) => node === endContainer || isBefore(node, endContainer, endOffset));
  if (!first || !last) return [];
  return [
    first.start + (first.node === startContainer ? startOffset : 0),
    last.start + (last.node === endContainer ? endOffset : last.node.data.length),
  ];
}

function boxAt(words, place) {
  const [node, offset] = pointAt(words, place);
  const letter = new Range();
  letter.setStart(node, Math.max(0, Math.min(offset, node.data.length - 1)));
  letter.setEnd(node, Math.min(node.data.length, Math.max(offset, 0) + 1));
  const box = letter.getBoundingClientRect();
  return box.height > 0 ? box : node.parentElement.getBoundingClientRect();
}

/** The first place below the upper edge of the view. */
function findRead(words, edge) {
  let [low, high] = [0, words.text.length];
  while (low < high) {
    const middle = Math.floor((low + high) / 2);
    if (boxAt(words, middle).bottom <= edge) low = middle + 1;
    else high = middle;
  }
  return low;
}

const MOST_NEIGHBOURS = 20;

/** Answers where a place in a text is in its next version: null where its words are gone, unless somewhere near will do. */
export function followWords(before, after) {
  const [lines, next] = [before.split('\n'), after.split('\n')];
  const starts = [0];
  for (const line of next) starts.push(starts.at(-1) + line.length + 1);
  const places = new Map();
  next.forEach((line, index) => {
    if (places.has(line)) places.get(line).push(index);
    else places.set(line, [index]);
  });
  const countNeighbours = (index, place) =>
    [-1, 1].reduce((sum, step) => {
      let count = 0;
      for (let far = step; count < MOST_NEIGHBOURS; far += step) {
        const line = lines[index + far];
        if (line === undefined || line !== next[place + far]) break;
        count += 1;
      }
      return sum + count;
    }, 0);
  /** Of lines that read the same, the one with the same lines around it; then the nearest. */
  function findLine(index) {
    let best = null;
    for (const place of places.get(lines[index]) ?? []) {
      const rank = countNeighbours(index, place) - Math.abs(place - index) / (next.length + lines.length);
      if (best === null || rank > best.rank) best = { place, rank };
    }
    return best?.place;
  }
  return (place, isNearEnough = false) => {
    const index = before.slice(0, place).split('\n').length - 1;
    const line = lines[index];
    const column = place - lines.slice(0, index).reduce((sum, { length }) => sum + length + 1, 0);
    const same = findLine(index);
    if (same !== undefined) return starts[same] + column;
    // It was written anew, and stands behind the line that it stood behind.
    let above = index - 1;
    while (above >= 0 && findLine(above) === undefined) above -= 1;
    const other = Math.min(index - above + (findLine(above) ?? -1), next.length - 1);
    const written = next[other];
    if (written[0] === line[0] && written.startsWith(line.slice(0, column))) return starts[other] + column;
    if (written.at(-1) === line.at(-1) && written.endsWith(line.slice(column)))
      return starts[other] + written.length - line.length + column;
    return isNearEnough ? starts[other] : null;
  };
}

/**
 * Notes what the user reads and has selected in an element, whose text is about to be another one. The answer brings both
 * back to their words.
 */
export function notePlace(root, scroller) {
  const before = readWords(root);
  if (before.nodes.length === 0) return () => {};
  const selection = getSelection();
  const { anchorNode, anchorOffset, focusNode, isCollapsed } = selection;
  const isWithin = !isCollapsed && root.contains(anchorNode) && root.contains(focusNode);
  const range = isWithin && selection.getRangeAt(0);
  const selected = range ? placesOf(before, range) : [];
  const isBackward = range && (range.startContainer !== anchorNode || range.startOffset !== anchorOffset);
  const edge = scroller === document.scrollingElement ? 0 : scroller.getBoundingClientRect().top;
  // Whoever is at the top sees what comes there.
  const read = scroller.scrollTop > 0 ? findRead(before, edge) : null;
  const top = read === null ? 0 : boxAt(before, read).top;
  return () => {
    const after = readWords(root);
    if (after.nodes.length === 0) return;
    const follow = followWords(before.text, after.text);
    if (read !== null) scroller.scrollTop += boxAt(after, follow(read, true)).top - top;
    const ends = selected.map((place) => follow(place));
    if (ends.length === 0 || ends.includes(null)) return;
    const [anchor, focus] = (isBackward ? ends.reverse() : ends).map((place) => pointAt(after, place));
    selection.setBaseAndExtent(...anchor, ...focus);
  };
}

/** As much of a selection as lies in an element, which it has to touch. */
export function selectedPart(
  element: Element,
  { startContainer, startOffset, endContainer, endOffset }: Range,
): Range {
  const part = document.createRange();
  part.selectNodeContents(element);
  if (element.contains(startContainer)) part.setStart(startContainer, startOffset);
  if (element.contains(endContainer)) part.setEnd(endContainer, endOffset);
  return part;
}

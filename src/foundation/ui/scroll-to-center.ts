/** Scrolls a row sideways until the chosen element is in its middle, if the row is too long for its container. */
export function scrollToHorizontalCenter(element: Element | null | undefined): void {
  const row = element?.parentElement;
  if (!row || row.scrollWidth <= row.clientWidth) return;
  const [own, box] = [element.getBoundingClientRect(), row.getBoundingClientRect()];
  row.scrollLeft = Math.max(0, row.scrollLeft + own.left - box.left - (box.width - own.width) / 2);
}

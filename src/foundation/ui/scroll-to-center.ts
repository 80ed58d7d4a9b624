/** Brings what is chosen into the middle of its row, where that is longer than its place. */
export function scrollToCenter(chosen: Element | null | undefined): void {
  const row = chosen?.parentElement;
  if (!row || row.scrollWidth <= row.clientWidth) return;
  const [own, box] = [chosen.getBoundingClientRect(), row.getBoundingClientRect()];
  row.scrollLeft = Math.max(0, row.scrollLeft + own.left - box.left - (box.width - own.width) / 2);
}

import { vc } from '../../app/vc';
import { $ } from '../../foundation/ui/elements';

/** Tells the page where the place behind it meets the open figures. */

/** The horizon lies a little above the lower edge of the first card; its tall thing beside the card's right end. */
const ABOVE_EDGE = 18;
const BESIDE = { phone: 62, computer: 10 } as const;

function write(name: string, px: number): void {
  const { style } = document.documentElement;
  const value = `${Math.round(px)}px`;
  if (style.getPropertyValue(name) !== value) style.setProperty(name, value);
}

/** How far the place stands off the card, in px: its horizon under it, its tall thing beside it. */
interface Room {
  under: number;
  beside: number;
}

/** Follows the card until the answered function is called. */
export function alignBackdropToCard(
  host: HTMLElement,
  card: Element | null,
  { under, beside }: Room = { under: 0, beside: 0 },
): () => void {
  if (!card) return () => {};
  const place = (): void => {
    const { bottom, right, width } = card.getBoundingClientRect();
    if (width === 0) return;
    write('--horizon', bottom + host.scrollTop + under - ABOVE_EDGE);
    write('--motif', vc.wide() ? right + beside - BESIDE.computer : right - BESIDE.phone);
  };
  // It answers at once, but only when the card has been filled. What stands over the card moves it too.
  const watch = new ResizeObserver(place);
  for (const element of [card, host, $('#ov-banner', host)]) if (element) watch.observe(element);
  return () => watch.disconnect();
}

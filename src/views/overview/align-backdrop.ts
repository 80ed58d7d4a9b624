import { vc } from '../../app/vc';
import { $ } from '../../foundation/ui/elements';

/**
 * Aligns the theme's background picture with a card: the picture's horizon with the card's lower edge, and its
 * landmark, such as a tower, with the card's right edge.
 */

/** How far the picture's horizon lies above the card's lower edge, in pixels. */
const HORIZON_ABOVE_EDGE = 18;
/**
 * How far the landmark in the theme's background picture, such as a tower, lies to the left of the card's right edge,
 * in pixels.
 */
const LANDMARK_OFFSET = { phone: 62, computer: 10 } as const;

function setPixelProperty(name: string, px: number): void {
  const { style } = document.documentElement;
  const value = `${Math.round(px)}px`;
  if (style.getPropertyValue(name) !== value) style.setProperty(name, value);
}

/**
 * An additional shift of the background picture, in pixels: `under` moves its horizon down, and `beside` moves its
 * landmark to the right on wide screens.
 */
interface BackdropOffset {
  under: number;
  beside: number;
}

/**
 * Keeps the background picture aligned with the card when the card moves or changes its size. Returns a function that
 * stops this.
 */
export function keepBackdropAlignedToCard(
  host: HTMLElement,
  card: Element | null,
  { under, beside }: BackdropOffset = { under: 0, beside: 0 },
): () => void {
  if (!card) return () => {};
  const align = (): void => {
    const { bottom, right, width } = card.getBoundingClientRect();
    if (width === 0) return;
    setPixelProperty('--horizon', bottom + host.scrollTop + under - HORIZON_ABOVE_EDGE);
    setPixelProperty('--motif', vc.wide() ? right + beside - LANDMARK_OFFSET.computer : right - LANDMARK_OFFSET.phone);
  };
  // `align` isn't called here, because the observer reports the first size by itself after the card was filled. The
  // host and the banner are observed, too, because they move the card.
  const observer = new ResizeObserver(align);
  for (const element of [card, host, $('#ov-banner', host)]) if (element) observer.observe(element);
  return () => observer.disconnect();
}

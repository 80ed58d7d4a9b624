/**
 * Shows a trade card in its sheet. The canvas is visible at once and is then replaced by an image, which users can save
 * or drag.
 */
import { base64ToBytes } from '../../foundation/bytes';
import type { Bytes } from '../../foundation/storage/file-dialogs';
import { loadImg } from './pictures';

/** Encodes the canvas synchronously, because a browser only opens its share dialog directly after a click. */
export function pngBytes(surface: HTMLCanvasElement): Bytes {
  return base64ToBytes(surface.toDataURL('image/png').split(',')[1] ?? '');
}

async function cardBlob(surface: HTMLCanvasElement): Promise<Blob | null> {
  const webp = new Promise<Blob | null>((done) => surface.toBlob(done, 'image/webp', 0.95)).catch(() => null);
  return webp.then((blob) => blob ?? new Blob([pngBytes(surface)], { type: 'image/png' })).catch(() => null);
}

export class TradeCardImage {
  /** Increases with each new card, so that the image of an older one is ignored. */
  private showing = 0;
  private address = '';

  constructor(private readonly box: Element) {}

  /** Until the card is ready it takes up its space but is invisible. */
  show(surface: HTMLCanvasElement, ready: boolean): void {
    this.showing++;
    this.put(surface, ready);
    if (ready) void this.encode(surface, this.showing);
  }

  close(): void {
    this.showing++;
    URL.revokeObjectURL(this.address);
  }

  private put(card: HTMLElement, ready: boolean): void {
    card.id = 'trade-card';
    card.className = ready ? 'trade-card ready' : 'trade-card';
    if (card.parentNode !== this.box) this.box.replaceChildren(card);
  }

  private async encode(surface: HTMLCanvasElement, showing: number): Promise<void> {
    const blob = await cardBlob(surface);
    if (!blob || showing !== this.showing) return;
    const address = URL.createObjectURL(blob);
    const picture = await loadImg(address, new Image(surface.width, surface.height));
    if (!picture || showing !== this.showing) return URL.revokeObjectURL(address);
    URL.revokeObjectURL(this.address);
    this.address = address;
    picture.alt = '';
    this.put(picture, true);
  }
}

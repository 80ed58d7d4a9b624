/**
 * Shows a trade card in its sheet. The canvas is visible at once and is then replaced by an image, which users can save
 * or drag.
 */
import { base64ToBytes } from '../../foundation/bytes';
import type { Bytes } from '../../foundation/storage/file-dialogs';
import { loadImg } from './pictures';

/** Encodes the canvas synchronously, because a browser only opens its share dialog directly after a click. */
export function pngBytes(canvas: HTMLCanvasElement): Bytes {
  return base64ToBytes(canvas.toDataURL('image/png').split(',')[1] ?? '');
}

async function cardBlob(canvas: HTMLCanvasElement): Promise<Blob | null> {
  const webp = new Promise<Blob | null>((done) => canvas.toBlob(done, 'image/webp', 0.95)).catch(() => null);
  return webp.then((blob) => blob ?? new Blob([pngBytes(canvas)], { type: 'image/png' })).catch(() => null);
}

export class TradeCardImage {
  /** Increases with each new card, so that the image of an older one is ignored. */
  private showing = 0;
  private address = '';

  constructor(private readonly box: Element) {}

  /** Until the card is ready it takes up its space but is invisible. */
  show(canvas: HTMLCanvasElement, isReady: boolean): void {
    this.showing++;
    this.put(canvas, isReady);
    if (isReady) void this.encode(canvas, this.showing);
  }

  close(): void {
    this.showing++;
    URL.revokeObjectURL(this.address);
  }

  private put(card: HTMLElement, isReady: boolean): void {
    card.id = 'trade-card';
    card.className = isReady ? 'trade-card ready' : 'trade-card';
    if (card.parentNode !== this.box) this.box.replaceChildren(card);
  }

  private async encode(canvas: HTMLCanvasElement, version: number): Promise<void> {
    const blob = await cardBlob(canvas);
    if (!blob || version !== this.showing) return;
    const objectUrl = URL.createObjectURL(blob);
    const image = await loadImg(objectUrl, new Image(canvas.width, canvas.height));
    if (!image || version !== this.showing) return URL.revokeObjectURL(objectUrl);
    URL.revokeObjectURL(this.address);
    this.address = objectUrl;
    image.alt = '';
    this.put(image, true);
  }
}

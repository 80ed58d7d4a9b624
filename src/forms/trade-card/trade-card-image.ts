/** Shows a trade card in its sheet: first as a canvas, then as an image, which users can save or drag. */
import { base64ToBytes } from '../../foundation/bytes';
import type { Bytes } from '../../foundation/storage/file-dialogs';
import { loadImage } from './trade-card-images';

/** Encodes the canvas synchronously, because a browser only opens its share dialog directly after a click. */
export function encodePng(canvas: HTMLCanvasElement): Bytes {
  return base64ToBytes(canvas.toDataURL('image/png').split(',')[1] ?? '');
}

async function encodeImage(canvas: HTMLCanvasElement): Promise<Blob | null> {
  const webp = new Promise<Blob | null>((done) => canvas.toBlob(done, 'image/webp', 0.95)).catch(() => null);
  return webp.then((blob) => blob ?? new Blob([encodePng(canvas)], { type: 'image/png' })).catch(() => null);
}

export class TradeCardPreview {
  /**
   * Increases when another card is shown and when the preview is closed. An image that was still being encoded for the
   * previous card is then ignored.
   */
  private version = 0;
  private objectUrl = '';

  constructor(private readonly container: Element) {}

  /** Shows a card. If `isReady` is false, the card is invisible but takes up its space. */
  show(canvas: HTMLCanvasElement, isReady: boolean): void {
    this.version++;
    this.replaceElement(canvas, isReady);
    if (isReady) void this.encode(canvas, this.version);
  }

  close(): void {
    this.version++;
    URL.revokeObjectURL(this.objectUrl);
  }

  private replaceElement(card: HTMLElement, isReady: boolean): void {
    card.id = 'trade-card';
    card.className = isReady ? 'trade-card ready' : 'trade-card';
    if (card.parentNode !== this.container) this.container.replaceChildren(card);
  }

  private async encode(canvas: HTMLCanvasElement, version: number): Promise<void> {
    const blob = await encodeImage(canvas);
    if (!blob || version !== this.version) return;
    const objectUrl = URL.createObjectURL(blob);
    const image = await loadImage(objectUrl, new Image(canvas.width, canvas.height));
    if (!image || version !== this.version) return URL.revokeObjectURL(objectUrl);
    URL.revokeObjectURL(this.objectUrl);
    this.objectUrl = objectUrl;
    image.alt = '';
    this.replaceElement(image, true);
  }
}

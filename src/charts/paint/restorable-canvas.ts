/**
 * A canvas in the screen's resolution. It can keep a copy of its picture and restore that after the crosshair was
 * painted over it.
 */
export class RestorableCanvas {
  private ctx: CanvasRenderingContext2D | null = null;
  private copy: HTMLCanvasElement | null = null;
  private isCopied = false;
  private ratio = 1;

  constructor(private readonly canvas: HTMLCanvasElement) {}

  /** Whether the canvas already has as many pixels as the screen needs for this size in CSS pixels. */
  hasSize(w: number, h: number): boolean {
    const ratio = window.devicePixelRatio || 1;
    return this.canvas.width === Math.round(w * ratio) && this.canvas.height === Math.round(h * ratio);
  }

  /** Clears the canvas, gives it this size in CSS pixels, and returns its context. */
  clearAndResize(w: number, h: number): CanvasRenderingContext2D | null {
    this.ratio = window.devicePixelRatio || 1;
    if (!this.hasSize(w, h)) {
      this.canvas.width = Math.round(w * this.ratio);
      this.canvas.height = Math.round(h * this.ratio);
    }
    this.isCopied = false;
    this.ctx ??= this.canvas.getContext('2d');
    this.replacePicture(null);
    return this.ctx;
  }

  /** Saves a copy of the picture, before something is painted over it. */
  savePicture(): void {
    if (this.isCopied) return;
    const { width, height } = this.canvas;
    const copy = (this.copy ??= document.createElement('canvas'));
    if (copy.width !== width || copy.height !== height) Object.assign(copy, { width, height });
    const ctx = copy.getContext('2d');
    ctx?.clearRect(0, 0, width, height);
    ctx?.drawImage(this.canvas, 0, 0);
    this.isCopied = true;
  }

  /** Replaces the canvas's content with the picture that `savePicture` has saved. Does nothing if none was saved. */
  restorePicture(): void {
    if (this.isCopied) this.replacePicture(this.copy);
  }

  private replacePicture(picture: HTMLCanvasElement | null): void {
    const { ctx, canvas, ratio } = this;
    ctx?.resetTransform();
    ctx?.clearRect(0, 0, canvas.width, canvas.height);
    if (picture) ctx?.drawImage(picture, 0, 0);
    ctx?.scale(ratio, ratio);
  }
}

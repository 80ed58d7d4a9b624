/** Draws the trade card of an open sheet at once, and again when its images arrive or an option changes. */
import { QZ } from '../../foundation/qz';
import type { Bytes } from '../../foundation/storage/file-dialogs';
import { TradeCardPreview, encodePng } from './trade-card-image';
import type { TradeCardVisibility, TradeCardData } from './trade-card-data';
import {
  type TradeCardImages,
  getCachedTradeCardImages,
  loadAssetLogo,
  loadTradeCardImages,
} from './trade-card-images';

/** The maximum time for which the card stays invisible while its background, logo and fonts are loading. */
const SCENE_TIMEOUT_MS = 700;

/** Draws a trade card on a new canvas, without waiting for missing images. Throws an error if drawing fails. */
export function drawTradeCard(data: TradeCardData, images: TradeCardImages = {}): HTMLCanvasElement {
  if (!QZ.card) throw new Error('This build draws no cards');
  return QZ.card.draw(data, images);
}

export class TradeCardView {
  private readonly images: ReturnType<typeof getCachedTradeCardImages>;
  private canvas: HTMLCanvasElement;
  private pngBytes: Bytes | null = null;
  /** The card's preview in the open sheet; null before the sheet opens and after it has closed. */
  private image: TradeCardPreview | null = null;
  private sceneTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(readonly data: TradeCardData) {
    this.images = getCachedTradeCardImages(data);
    this.canvas = drawTradeCard(data, this.images);
  }

  showIn(host: Element): void {
    const { logo, scene, needScene, coin } = this.images;
    const isComplete = Boolean(logo && (scene || !needScene) && QZ.card?.hasFonts(this.data));
    this.image = new TradeCardPreview(host);
    this.image.show(this.canvas, isComplete);
    if (!isComplete) void this.loadAppImages();
    if (!coin) void this.loadAssetLogo();
  }

  /**
   * Changes which amounts the card shows. If the card can't be drawn with these options, throws an error and leaves the
   * card unchanged.
   */
  setVisibility(show: TradeCardVisibility): void {
    this.canvas = drawTradeCard({ ...this.data, show }, this.images);
    this.data.show = show;
    this.refreshImage();
  }

  getPng(): Bytes {
    return (this.pngBytes ??= encodePng(this.canvas));
  }

  close(): void {
    clearTimeout(this.sceneTimer);
    this.image?.close();
    this.image = null;
  }

  private refreshImage(): void {
    clearTimeout(this.sceneTimer);
    this.pngBytes = null;
    this.image?.show(this.canvas, true);
  }

  private async loadAppImages(): Promise<void> {
    this.sceneTimer = setTimeout(() => this.refreshImage(), SCENE_TIMEOUT_MS);
    Object.assign(this.images, await loadTradeCardImages(this.data));
    if (!this.image) return;
    try {
      this.setVisibility(this.data.show);
    } catch {
      this.refreshImage();
    }
  }

  private async loadAssetLogo(): Promise<void> {
    const coin = await loadAssetLogo(this.data);
    if (!coin || !this.image) return;
    this.images.coin = coin;
    QZ.card?.drawCoin(this.canvas, coin);
    this.refreshImage();
  }
}

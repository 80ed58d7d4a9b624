/** Draws the card of an open sheet at once, and again when its images arrive or an option changes. */
import { QZ } from '../../foundation/qz';
import type { Bytes } from '../../foundation/storage/file-dialogs';
import { TradeCardImage, pngBytes } from './image';
import type { TradeCardVisibility, TradeCardData } from './data';
import { type CardPictures, tradeCardCached, tradeCardCoin, tradeCardLocal } from './pictures';

/** How long the first card stays invisible while its background is loading. */
const FIRST_WAIT_MS = 700;

export function tradeCardCanvas(data: TradeCardData, images: CardPictures = {}): HTMLCanvasElement {
  if (!QZ.card) throw new Error('This build draws no cards');
  return QZ.card.draw(data, images);
}

export class TradeCardView {
  private readonly pictures: ReturnType<typeof tradeCardCached>;
  private surface: HTMLCanvasElement;
  private bytes: Bytes | null = null;
  /** Null before the sheet opens and after it has closed. */
  private box: TradeCardImage | null = null;
  private wait: ReturnType<typeof setTimeout> | undefined;

  constructor(readonly data: TradeCardData) {
    this.pictures = tradeCardCached(data);
    this.surface = tradeCardCanvas(data, this.pictures);
  }

  showIn(host: Element): void {
    const { logo, scene, needScene, coin } = this.pictures;
    const isComplete = Boolean(logo && (scene || !needScene) && QZ.card?.hasFonts(this.data));
    this.box = new TradeCardImage(host);
    this.box.show(this.surface, isComplete);
    if (!isComplete) void this.awaitLocal();
    if (!coin) void this.awaitCoin();
  }

  /** Throws an error if the card can't be drawn with these options. The card is then unchanged. */
  choose(show: TradeCardVisibility): void {
    this.surface = tradeCardCanvas({ ...this.data, show }, this.pictures);
    this.data.show = show;
    this.changed();
  }

  png(): Bytes {
    return (this.bytes ??= pngBytes(this.surface));
  }

  close(): void {
    clearTimeout(this.wait);
    this.box?.close();
    this.box = null;
  }

  private changed(): void {
    clearTimeout(this.wait);
    this.bytes = null;
    this.box?.show(this.surface, true);
  }

  private async awaitLocal(): Promise<void> {
    this.wait = setTimeout(() => this.changed(), FIRST_WAIT_MS);
    Object.assign(this.pictures, await tradeCardLocal(this.data));
    if (!this.box) return;
    try {
      this.choose(this.data.show);
    } catch {
      this.changed();
    }
  }

  private async awaitCoin(): Promise<void> {
    const coin = await tradeCardCoin(this.data);
    if (!coin || !this.box) return;
    this.pictures.coin = coin;
    QZ.card?.drawCoin(this.surface, coin);
    this.changed();
  }
}

import type { DisplayedTradeResult, TradeCardData } from '../../../forms/trade-card/data';
import type { DrawableImage } from '../../../foundation/pictures/decode-image';
import type { Random, Surface } from '../brush';
import type { Colors } from '../look';

export interface SceneInput {
  good: boolean;
  res: DisplayedTradeResult | null;
  /** The result in few signs, ready to be written. */
  score: string;
  /** Every scene is whole without its picture too. */
  img: DrawableImage | null;
  rnd: Random;
  th: Colors;
  c: TradeCardData;
  font: string;
}

/** Paints the top of a card, to which the surface is clipped. */
export type Scene = (g: Surface, input: SceneInput) => void;

export function place(g: Surface, img: DrawableImage, x: number, y: number, scale: number): void {
  g.drawImage(img, x, y, img.width * scale, img.height * scale);
}

import type { DisplayedTradeResult, TradeCardData } from '../../../forms/trade-card/trade-card-data';
import type { DrawableImage } from '../../../foundation/pictures/decode-image';
import type { Random, CardContext } from '../canvas';
import type { CardColors } from '../look';

export interface SceneInput {
  good: boolean;
  res: DisplayedTradeResult | null;
  /** The trade's result as a short text. */
  score: string;
  /** The theme's picture, or null if it isn't loaded. Every scene looks complete without it, too. */
  img: DrawableImage | null;
  rnd: Random;
  th: CardColors;
  c: TradeCardData;
  font: string;
}

/** Paints the scene at the top of a card. Nothing outside that area is painted. */
export type CardScene = (context: CardContext, input: SceneInput) => void;

export function drawScaledPicture(context: CardContext, img: DrawableImage, x: number, y: number, scale: number): void {
  context.drawImage(img, x, y, img.width * scale, img.height * scale);
}

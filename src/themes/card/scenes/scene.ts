import type { DisplayedTradeResult, TradeCardData } from '../../../forms/trade-card/trade-card-data';
import type { DrawableImage } from '../../../foundation/pictures/decode-image';
import type { Random, CardContext } from '../canvas';
import type { CardColors } from '../look';

export interface SceneInput {
  good: boolean;
  res: DisplayedTradeResult | null;
  /** The trade's result as a short text. */
  score: string;
  /**
   * The theme's picture for the scene, or null if there is none or it isn't loaded. Every scene can also be drawn
   * without it.
   */
  img: DrawableImage | null;
  rnd: Random;
  th: CardColors;
  c: TradeCardData;
  font: string;
}

/**
 * Paints the scene at the top of a trade card. The caller clips the canvas, so that the scene can't cover the rest of
 * the card.
 */
export type CardScene = (context: CardContext, input: SceneInput) => void;

export function drawScaledPicture(context: CardContext, img: DrawableImage, x: number, y: number, scale: number): void {
  context.drawImage(img, x, y, img.width * scale, img.height * scale);
}

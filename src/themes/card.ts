/**
 * Creates the trade card, a picture of a trade that users can share. This code is part of the main script, because its
 * callers need a result at once. Files in `card/` must not import the painter of a theme, because that would add the
 * painter to the main script.
 */
import type { DisplayedTradeResult, TradeCardData } from '../forms/trade-card/trade-card-data';
import { createTradeCardTexts } from '../forms/trade-card/trade-card-texts';
import { QZ } from '../foundation/qz';
import { glow, grad, HERO, rr, SCALE, W } from './card/canvas';
import { draw, drawCoin } from './card/draw';
import { coinInto } from './card/figures';
import { hasFonts, loadFonts } from './card/fonts';
import { fitFont, spacing } from './card/lettering';
import { cssVar, sceneSrc, skin } from './card/look';
import { SCENES } from './card/scenes/scenes';

function mood(data: TradeCardData): { res: DisplayedTradeResult | null; good: boolean } {
  const { res, good } = createTradeCardTexts(data);
  return { res, good };
}

export const card = {
  W,
  SCALE,
  HERO,
  SCENES,
  skin,
  /** Returns the trade's result, and `good`, which chooses between a theme's pictures for a gain and for a loss. */
  mood,
  sceneSrc,
  hasFonts,
  loadFonts,
  draw,
  drawCoin,
  fitFont,
  glow,
  grad,
  spacing,
  cssVar,
  rr,
  coinInto,
};

QZ.card = card;

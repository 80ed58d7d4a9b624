/**
 * Creates the trade card, a picture of a trade that users can share. This code is part of the main script, because its
 * callers need a result at once. Files in `card/` must not import the painter of a theme, because that would add the
 * painter to the main script.
 */
import type { DisplayedTradeResult, TradeCardData } from '../forms/trade-card/trade-card-data';
import { createTradeCardTexts } from '../forms/trade-card/trade-card-texts';
import { QZ } from '../foundation/qz';
import {
  drawSoftGlow,
  createGradientWithStops,
  SCENE_HEIGHT,
  traceRoundedRectangle,
  PIXELS_PER_UNIT,
  CARD_WIDTH,
} from './card/canvas';
import { drawCard, addLateAssetLogo } from './card/draw';
import { drawAssetLogo } from './card/figures';
import { hasFonts, loadFonts } from './card/fonts';
import { fitFont, setLetterSpacing } from './card/lettering';
import { getCssVariable, getScenePictureUrl, getCardSkin } from './card/look';
import { CARD_SCENES } from './card/scenes/scenes';

function mood(data: TradeCardData): { res: DisplayedTradeResult | null; good: boolean } {
  const { res, good } = createTradeCardTexts(data);
  return { res, good };
}

export const card = {
  W: CARD_WIDTH,
  SCALE: PIXELS_PER_UNIT,
  HERO: SCENE_HEIGHT,
  SCENES: CARD_SCENES,
  skin: getCardSkin,
  /** Returns the trade's result, and `good`, which chooses between a theme's pictures for a gain and for a loss. */
  mood,
  sceneSrc: getScenePictureUrl,
  hasFonts,
  loadFonts,
  draw: drawCard,
  drawCoin: addLateAssetLogo,
  fitFont,
  glow: drawSoftGlow,
  grad: createGradientWithStops,
  spacing: setLetterSpacing,
  cssVar: getCssVariable,
  rr: traceRoundedRectangle,
  coinInto: drawAssetLogo,
};

QZ.card = card;

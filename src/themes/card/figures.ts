/** Draws the lower part of the trade card: the asset, the trade's result, and the rows with details. */
import type { TradeCardData } from '../../forms/trade-card/trade-card-data';
import type { TradeCardTexts } from '../../forms/trade-card/trade-card-texts';
import { addAlpha } from '../../foundation/pictures/colors';
import type { DrawableImage } from '../../foundation/pictures/decode-image';
import {
  withSavedState,
  fillRectangle,
  fillDisc,
  createFadeStops,
  fillPath,
  createGradientWithStops,
  SCENE_HEIGHT,
  traceOval,
  CARD_PADDING,
  traceRoundedRectangle,
  drawWithGlow,
  strokePath,
  type CardContext,
  CARD_WIDTH,
} from './canvas';
import { type TextStyle, measureText, drawText } from './lettering';
import type { CardColors } from './look';

/** The data, texts, colours and fonts of the card that is being drawn. */
export interface CardContent {
  data: TradeCardData;
  words: TradeCardTexts;
  th: CardColors;
  /** The colour for a gain or a loss, or the theme's accent colour if the card shows no result. */
  tone: string;
  metal: string;
  font: string;
  display: string;
}

const R = 42;
const [CX, CY] = [CARD_PADDING + R, SCENE_HEIGHT + 44];
const RIGHT = CARD_WIDTH - CARD_PADDING;
const PANEL_TOP = SCENE_HEIGHT + 104;
const RH = 58;
/**
 * Additional space between the characters of a number. Without it, the gaps between thousands would be too narrow in
 * this bold font.
 */
const DIGIT_SPACING = 0.6;

export function getCardHeight(rows: number): number {
  return PANEL_TOP + rows * RH + 12 + 36;
}

/** Draws an asset's logo into the ring, over its initials. If the picture can't be painted, the initials stay. */
export function drawAssetLogo(context: CardContext, picture: DrawableImage, cx = CX, cy = CY, radius = R): void {
  const r = radius + 0.8;
  const { width, height } = picture;
  const scale = (2 * r) / Math.min(width, height);
  const [w, h] = [width * scale, height * scale];
  const paint = (): void => context.drawImage(picture, cx - w / 2, cy - h / 2, w, h);
  try {
    withSavedState(context, () => {
      traceOval(context, cx, cy, r);
      context.clip();
      // The picture is painted once as a trial. If this fails, the white background hasn't covered the initials yet.
      paint();
      fillPath(context, '#fff');
      paint();
    });
  } catch {
    // The picture can't be painted, so the initials stay.
  }
}

export function drawAssetRing(context: CardContext, { data, words, th, metal, font }: CardContent): void {
  const slanted = (stops: ReturnType<typeof createFadeStops>): CanvasGradient =>
    createGradientWithStops(context, CX - R, CY - R, CX + R, CY + R, stops);
  drawWithGlow(context, 'rgba(0,0,0,.4)', 16, () => fillDisc(context, th.card, CX, CY, R + 4));
  traceOval(context, CX, CY, R + 3);
  strokePath(context, slanted(createFadeStops(metal, metal, [0.5, addAlpha(metal, 0.35)])), 3);
  fillDisc(context, slanted(createFadeStops(addAlpha(data.color, 1), addAlpha(data.color, 0.7))), CX, CY, R);
  const size = words.letters.length > 3 ? 20 : 26;
  drawText(context, words.letters, CX, CY + 9, {
    family: font,
    weight: 800,
    size,
    fit: 64,
    color: '#fff',
    align: 'center',
  });
}

/** Draws the trade's result. Returns the widths of the figure and of the label under it. */
function drawResult(context: CardContext, { data, words, tone, font }: CardContent): [figure: number, pill: number] {
  const look = { family: font, weight: 800, color: tone, fit: 290, spacing: DIGIT_SPACING } as const;
  const [size, baseline] = data.show.pnl ? [38, CY + 4] : [40, CY + 14];
  const width = drawText(context, words.figure, RIGHT, baseline, { ...look, size, align: 'right' });
  if (!words.pill) return [width, 0];
  const small: TextStyle = { ...look, size: 19, align: 'center' };
  const pill = measureText(context, words.pill, small) + 26;
  traceRoundedRectangle(context, RIGHT - pill, CY + 16, pill, 30, 15);
  fillPath(context, addAlpha(tone, 0.14));
  strokePath(context, addAlpha(tone, 0.4), 1.2);
  drawText(context, words.pill, RIGHT - pill / 2, CY + 38, small);
  return [width, pill];
}

/**
 * Draws the result and the asset's names. The result takes the width that it needs; the names are made smaller to fit
 * beside it.
 */
export function drawResultAndNames(context: CardContext, face: CardContent): void {
  const { data, words, th, font, display } = face;
  const left = CX + R + 24;
  const [figure, pill] = words.res ? drawResult(context, face) : [0, 0];
  const beside = (width: number): number => RIGHT - left - (width && width + 22);
  drawText(context, data.ticker, left, CY + (words.under ? 4 : 16), {
    family: display,
    weight: 800,
    size: 44,
    fit: beside(Math.max(figure, pill)),
    color: th.text,
  });
  drawText(context, words.under, left, CY + 38, {
    family: font,
    weight: 600,
    size: 21,
    fit: beside(pill),
    color: th.text2,
  });
}

export function drawRows(context: CardContext, { words: { rows }, th, font }: CardContent): void {
  const width = CARD_WIDTH - 2 * CARD_PADDING;
  traceRoundedRectangle(context, CARD_PADDING, PANEL_TOP, width, rows.length * RH + 12, 22);
  fillPath(context, addAlpha(th.text, 0.045));
  strokePath(context, addAlpha(th.text, 0.1), 1.2);
  for (const [i, [label, value]] of rows.entries()) {
    const top = PANEL_TOP + 6 + RH * i;
    if (i > 0) fillRectangle(context, addAlpha(th.text, 0.08), CARD_PADDING + 22, top, width - 44, 1);
    const taken = drawText(context, label, CARD_PADDING + 24, top + 37, {
      family: font,
      weight: 500,
      size: 21,
      color: th.muted,
    });
    const fit = width - taken - 70;
    const look = { family: font, weight: 700, size: 24, fit, color: th.text, spacing: DIGIT_SPACING } as const;
    drawText(context, value, RIGHT - 24, top + 37, { ...look, align: 'right' });
  }
}

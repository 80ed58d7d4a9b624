/** Draws a whole trade card on a new canvas, from the background to the texts. */
import type { TradeCardData } from '../../forms/trade-card/trade-card-data';
import type { TradeCardImages } from '../../forms/trade-card/trade-card-images';
import { createTradeCardTexts } from '../../forms/trade-card/trade-card-texts';
import { addAlpha } from '../../foundation/pictures/colors';
import type { DrawableImage } from '../../foundation/pictures/decode-image';
import {
  withSavedState,
  fillBand,
  fillRectangle,
  CLEAR,
  fillDisc,
  createFadeStops,
  fillPath,
  drawSoftGlow,
  createGradientWithStops,
  SCENE_HEIGHT,
  CARD_PADDING,
  traceRoundedRectangle,
  PIXELS_PER_UNIT,
  createRandomFromText,
  drawWithGlow,
  strokePath,
  type CardContext,
  CARD_WIDTH,
} from './canvas';
import { getCardHeight, drawAssetLogo, type CardContent, drawResultAndNames, drawRows, drawAssetRing } from './figures';
import { type TextStyle, measureText, drawText } from './lettering';
import { type CardSkin, readCardColors, getTickerFont, getInterfaceFont, CARD_LOOKS, getCardSkin } from './look';
import { CARD_SCENES } from './scenes/scenes';

function getCardContext(canvas: HTMLCanvasElement): CardContext {
  // With `willReadFrequently` the browser draws in main memory. The graphics chips of some phones leave coloured dots
  // beside lines and digits.
  const context = canvas.getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('No surface to draw on');
  context.setTransform(PIXELS_PER_UNIT, 0, 0, PIXELS_PER_UNIT, 0, 0);
  return context;
}

/** Runs `work`, which draws a decoration. If it throws, the rest of the card is drawn all the same. */
function drawDecoration(context: CardContext, work: () => void): void {
  try {
    withSavedState(context, work);
  } catch (error) {
    console.warn(error);
  }
}

function drawScene(
  context: CardContext,
  of: CardSkin,
  { data, words, th, tone, font }: CardContent,
  img: DrawableImage | null,
): void {
  drawDecoration(context, () => {
    traceRoundedRectangle(context, 0, 0, CARD_WIDTH, SCENE_HEIGHT, 0);
    context.clip();
    const random = createRandomFromText(data.ticker + data.d + (data.time ?? ''));
    CARD_SCENES[of](context, {
      good: words.good,
      res: words.res,
      score: words.score,
      img,
      rnd: random,
      th,
      c: data,
      font,
    });
  });
  fillBand(context, createFadeStops(of === 'wallst' ? 'rgba(30,24,18,.12)' : 'rgba(0,0,0,.34)', CLEAR), 0, 140);
  const depth = document.documentElement.dataset['theme'] === 'light' ? 104 : 150;
  const mist = createGradientWithStops(
    context,
    0,
    SCENE_HEIGHT - depth,
    0,
    SCENE_HEIGHT + 4,
    createFadeStops(addAlpha(th.card, 0), th.card, [0.7, addAlpha(th.card, 0.86)]),
  );
  fillRectangle(context, mist, 0, SCENE_HEIGHT - depth, CARD_WIDTH, depth + 6);
  drawSoftGlow(context, CARD_WIDTH - 120, SCENE_HEIGHT + 40, 260, tone, 0.16);
}

/** Draws the card's border, which shines in two opposite corners. */
function drawFrame(context: CardContext, height: number, metal: string): void {
  const shine = createFadeStops(
    addAlpha(metal, 0.95),
    addAlpha(metal, 0.8),
    [0.35, addAlpha(metal, 0.25)],
    [0.65, addAlpha(metal, 0.2)],
  );
  traceRoundedRectangle(context, 1, 1, CARD_WIDTH - 2, height - 2, 39);
  strokePath(context, createGradientWithStops(context, 0, 0, CARD_WIDTH, height, shine), 2);
  traceRoundedRectangle(context, 7, 7, CARD_WIDTH - 14, height - 14, 33);
  strokePath(context, 'rgba(255,255,255,.14)', 1);
}

/**
 * Draws the label with the trade's kind. The colour of its dot shows whether the trade was a sale or a purchase, not
 * whether it was a gain or a loss.
 */
function drawKindLabel(context: CardContext, { data, words, font }: CardContent): void {
  const look: TextStyle = { family: font, weight: 800, size: 19, spacing: 2, color: '#fff' };
  traceRoundedRectangle(context, CARD_PADDING, 38, measureText(context, words.kind, look) + 52, 42, 21);
  fillPath(context, 'rgba(8,12,22,.46)');
  strokePath(context, 'rgba(255,255,255,.3)', 1.4);
  const dot = data.sell ? '#FF4D5E' : '#20C77A';
  drawSoftGlow(context, CARD_PADDING + 22, 59, 14, dot, 0.5);
  fillDisc(context, dot, CARD_PADDING + 22, 59, 5);
  drawText(context, words.kind, CARD_PADDING + 36, 66, look);
}

function drawAppLogo(context: CardContext, of: CardSkin, logo: DrawableImage): void {
  const [w, h, top] = of === 'wallst' ? [70, 89, 14] : [82, 82, 20];
  drawDecoration(context, () => {
    context.shadowOffsetY = 4;
    drawWithGlow(context, 'rgba(0,0,0,.5)', 18, () =>
      context.drawImage(logo, CARD_WIDTH - CARD_PADDING - w, top, w, h),
    );
  });
}

export function drawCard(data: TradeCardData, { scene, logo, coin }: TradeCardImages = {}): HTMLCanvasElement {
  const of = getCardSkin();
  const th = readCardColors();
  const font = getInterfaceFont();
  const words = createTradeCardTexts(data);
  const tone = words.res ? th[words.good ? 'pos' : 'neg'] : th.accent;
  const { metal } = CARD_LOOKS[of];
  const face: CardContent = { data, words, th, tone, metal, font, display: getTickerFont() };
  const height = getCardHeight(words.rows.length);
  const canvas = Object.assign(document.createElement('canvas'), {
    width: CARD_WIDTH * PIXELS_PER_UNIT,
    height: Math.round(height * PIXELS_PER_UNIT),
  });
  const context = getCardContext(canvas);

  traceRoundedRectangle(context, 0, 0, CARD_WIDTH, height, 40);
  fillPath(
    context,
    createGradientWithStops(context, 0, SCENE_HEIGHT - 40, 0, height, createFadeStops(th.card, th.bg1)),
  );
  withSavedState(context, () => {
    context.clip();
    drawScene(context, of, face, scene ?? null);
  });
  drawFrame(context, height, metal);
  drawKindLabel(context, face);
  if (logo) drawAppLogo(context, of, logo);
  drawAssetRing(context, face);
  if (coin) drawAssetLogo(context, coin);
  drawResultAndNames(context, face);
  drawRows(context, face);
  return canvas;
}

/** Draws an asset's logo that was loaded only after the card was drawn. Nothing else is painted again. */
export function addLateAssetLogo(canvas: HTMLCanvasElement, picture: DrawableImage): void {
  drawAssetLogo(getCardContext(canvas), picture);
}

/** Draws a whole card on a new canvas, layer over layer. */
import type { TradeCardData } from '../../forms/trade-card/data';
import type { CardPictures } from '../../forms/trade-card/pictures';
import { createTradeCardTexts } from '../../forms/trade-card/words';
import { hexA } from '../../foundation/pictures/colors';
import type { DrawableImage } from '../../foundation/pictures/decode-image';
import {
  apart,
  band,
  box,
  CLEAR,
  disc,
  fade,
  fill,
  glow,
  grad,
  HERO,
  PAD,
  rr,
  SCALE,
  seeded,
  shining,
  stroke,
  type Surface,
  W,
} from './brush';
import { cardHeight, coinInto, type Face, headline, panel, ring } from './figures';
import { type Lettering, widthOf, write } from './lettering';
import { type CardSkin, colors, displayFont, interfaceFont, LOOKS, skin } from './look';
import { SCENES } from './scenes/scenes';

function surfaceOf(canvas: HTMLCanvasElement): Surface {
  // Drawn in main memory, because the graphics chips of some phones leave coloured dots beside lines and digits.
  const context = canvas.getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('No surface to draw on');
  context.setTransform(SCALE, 0, 0, SCALE, 0, 0);
  return context;
}

/** Runs `work`, which draws a decoration. If it throws, the rest of the card is drawn all the same. */
function ifPossible(context: Surface, work: () => void): void {
  try {
    apart(context, work);
  } catch (error) {
    console.warn(error);
  }
}

function hero(context: Surface, of: CardSkin, { data, words, th, tone, font }: Face, img: DrawableImage | null): void {
  ifPossible(context, () => {
    rr(context, 0, 0, W, HERO, 0);
    context.clip();
    const random = seeded(data.ticker + data.d + (data.time ?? ''));
    SCENES[of](context, { good: words.good, res: words.res, score: words.score, img, rnd: random, th, c: data, font });
  });
  band(context, fade(of === 'wallst' ? 'rgba(30,24,18,.12)' : 'rgba(0,0,0,.34)', CLEAR), 0, 140);
  const depth = document.documentElement.dataset['theme'] === 'light' ? 104 : 150;
  const mist = grad(context, 0, HERO - depth, 0, HERO + 4, fade(hexA(th.card, 0), th.card, [0.7, hexA(th.card, 0.86)]));
  box(context, mist, 0, HERO - depth, W, depth + 6);
  glow(context, W - 120, HERO + 40, 260, tone, 0.16);
}

/** The card's border, which shines in two opposite corners. */
function frame(context: Surface, height: number, metal: string): void {
  const shine = fade(hexA(metal, 0.95), hexA(metal, 0.8), [0.35, hexA(metal, 0.25)], [0.65, hexA(metal, 0.2)]);
  rr(context, 1, 1, W - 2, height - 2, 39);
  stroke(context, grad(context, 0, 0, W, height, shine), 2);
  rr(context, 7, 7, W - 14, height - 14, 33);
  stroke(context, 'rgba(255,255,255,.14)', 1);
}

/** The label of the trade's kind. Its dot shows whether it was a sale or a purchase, not the result. */
function badge(context: Surface, { data, words, font }: Face): void {
  const look: Lettering = { family: font, weight: 800, size: 19, spacing: 2, color: '#fff' };
  rr(context, PAD, 38, widthOf(context, words.kind, look) + 52, 42, 21);
  fill(context, 'rgba(8,12,22,.46)');
  stroke(context, 'rgba(255,255,255,.3)', 1.4);
  const dot = data.sell ? '#FF4D5E' : '#20C77A';
  glow(context, PAD + 22, 59, 14, dot, 0.5);
  disc(context, dot, PAD + 22, 59, 5);
  write(context, words.kind, PAD + 36, 66, look);
}

function appLogo(context: Surface, of: CardSkin, logo: DrawableImage): void {
  const [w, h, top] = of === 'wallst' ? [70, 89, 14] : [82, 82, 20];
  ifPossible(context, () => {
    context.shadowOffsetY = 4;
    shining(context, 'rgba(0,0,0,.5)', 18, () => context.drawImage(logo, W - PAD - w, top, w, h));
  });
}

export function draw(data: TradeCardData, { scene, logo, coin }: CardPictures = {}): HTMLCanvasElement {
  const of = skin();
  const th = colors();
  const font = interfaceFont();
  const words = createTradeCardTexts(data);
  const tone = words.res ? th[words.good ? 'pos' : 'neg'] : th.accent;
  const { metal } = LOOKS[of];
  const face: Face = { data, words, th, tone, metal, font, display: displayFont() };
  const height = cardHeight(words.rows.length);
  const canvas = Object.assign(document.createElement('canvas'), {
    width: W * SCALE,
    height: Math.round(height * SCALE),
  });
  const context = surfaceOf(canvas);

  rr(context, 0, 0, W, height, 40);
  fill(context, grad(context, 0, HERO - 40, 0, height, fade(th.card, th.bg1)));
  apart(context, () => {
    context.clip();
    hero(context, of, face, scene ?? null);
  });
  frame(context, height, metal);
  badge(context, face);
  if (logo) appLogo(context, of, logo);
  ring(context, face);
  if (coin) coinInto(context, coin);
  headline(context, face);
  panel(context, face);
  return canvas;
}

/** Draws an asset's logo that was loaded only after the card was drawn. Nothing else is painted again. */
export function drawCoin(canvas: HTMLCanvasElement, picture: DrawableImage): void {
  coinInto(surfaceOf(canvas), picture);
}

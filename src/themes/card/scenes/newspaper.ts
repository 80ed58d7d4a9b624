/**
 * The Wall Street theme's scene on a trade card: a newspaper's front page from the 1930s. It reports a stock market
 * crash if the trade made a loss, and otherwise a golden age.
 */
import { i18n, T } from '../../../foundation/i18n';
import type { DrawableImage } from '../../../foundation/pictures/decode-image';
import { getFontStack } from '../../../foundation/text/fonts';
import { toLocalizedUpperCase } from '../../../foundation/text/letter-case';
import { drawAt } from '../../stage/canvas';
import {
  fillBand,
  fillRectangle,
  fillPath,
  SCENE_HEIGHT,
  type Random,
  traceRoundedRectangle,
  strokePath,
  type CardContext,
} from '../canvas';
import { type TextStyle, drawText } from '../lettering';
import { drawScaledPicture, type CardScene } from './scene';

const [INK, RED, GOLD] = ['#1E1812', '#8C2A1E', '#8A5E0F'];
const SMALL_TYPE = 'rgba(30,24,18,.075)';
const narrow = (): Pick<TextStyle, 'family' | 'weight' | 'align'> => ({
  family: getFontStack('narrow'),
  weight: 700,
  align: 'center',
});
const shouted = (text: string): string => toLocalizedUpperCase(text, i18n.lang);

export function getHeadlines(good: boolean): { kicker: string; headline: string; stamp: string } {
  return {
    kicker: shouted(good ? T('Рынок на вершине') : T('Экстренный выпуск')),
    headline: good ? T('Золотая эпоха') : shouted(T('Крах на бирже!')),
    stamp: good ? '' : shouted(T('Паника')),
  };
}

function columns(context: CardContext, random: Random): void {
  for (let column = 0; column < 6; column++) {
    const x = 16 + 118 * column;
    for (let y = 108; y < SCENE_HEIGHT; y += 7)
      fillRectangle(context, SMALL_TYPE, x, y, random() < 0.14 ? random(60, 90) : 100, 2);
    if (column > 0) fillRectangle(context, SMALL_TYPE, x - 9, 100, 1, SCENE_HEIGHT - 100);
  }
}

function rays(context: CardContext): void {
  for (let i = 0; i < 36; i++)
    drawAt(context, 560, 120, Math.PI * (i / 35 - 1), () =>
      fillRectangle(context, 'rgba(201,161,59,.5)', 40, -1, 380, 2),
    );
}

function engraving(context: CardContext, img: DrawableImage, good: boolean): void {
  const [x, y, width] = good ? [470, 26, 190] : [290, 96, 430];
  try {
    drawScaledPicture(context, img, x, y, width / img.width);
  } catch {
    // Without a picture the page consists of its text.
  }
}

function headlineBlock(context: CardContext, good: boolean): void {
  const { kicker, headline } = getHeadlines(good);
  const [x, color] = good ? [240, GOLD] : [200, INK];
  const rule = (y: number, height: number): void => fillRectangle(context, color, x - 170, y, 340, height);
  fillRectangle(context, 'rgba(237,227,204,.85)', x - 190, 112, 380, 150);
  rule(122, 3);
  rule(154, 1);
  drawText(context, kicker, x, 147, { ...narrow(), size: 20, fit: 330, spacing: 5, color });
  if (good)
    drawText(context, headline, x, 222, {
      ...narrow(),
      family: getFontStack('gazette'),
      weight: 'italic 700',
      size: 64,
      fit: 360,
      color,
    });
  else drawText(context, headline, x, 226, { ...narrow(), size: 70, fit: 360, color: RED });
  rule(244, 1);
}

function stamp(context: CardContext, text: string): void {
  drawAt(context, 610, 128, 0.2, () => {
    traceRoundedRectangle(context, -70, -24, 140, 48, 0);
    // The light background keeps the text readable over the engraving.
    fillPath(context, 'rgba(237,227,204,.65)');
    strokePath(context, 'rgba(140,42,30,.75)', 3);
    traceRoundedRectangle(context, -64, -18, 128, 36, 0);
    strokePath(context, 'rgba(140,42,30,.75)', 1.2);
    drawText(context, text, 0, 10, { ...narrow(), size: 26, fit: 120, spacing: 4, color: 'rgba(140,42,30,.8)' });
  });
}

export const drawNewspaperScene: CardScene = (context, { good, img, rnd: random }) => {
  fillBand(context, '#EDE3CC');
  columns(context, random);
  if (good) rays(context);
  if (img) engraving(context, img, good);
  headlineBlock(context, good);
  if (!good) stamp(context, getHeadlines(good).stamp);
};

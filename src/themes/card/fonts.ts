/**
 * Drawing on a canvas doesn't wait for fonts, and a font is loaded in parts for single alphabets. So each font is
 * loaded beforehand with the texts of this card.
 */
import type { TradeCardData } from '../../forms/trade-card/trade-card-data';
import { createTradeCardTexts } from '../../forms/trade-card/trade-card-texts';
import { getFontStack } from '../../foundation/text/fonts';
import { getTickerFont, getInterfaceFont, skin } from './look';
import { getHeadlines } from './scenes/newspaper';

function listNeededFonts(data: TradeCardData): (readonly [font: string, text: string])[] {
  // With both options on, because a click on one of them draws the card at once.
  const { kind, figure, rows, under, score, good } = createTradeCardTexts({ ...data, show: { cost: true, pnl: true } });
  const text = [data.ticker, data.name, kind, figure, under, score, ...rows.flat()].join('');
  const family = getInterfaceFont();
  const news = Object.values(getHeadlines(good)).join('');
  return [
    ...[500, 700].map((weight) => [`${weight} 20px ${family}`, text] as const),
    [`800 20px ${getTickerFont()}`, data.ticker],
    ...(skin() === 'wallst'
      ? [`700 20px ${getFontStack('narrow')}`, `italic 700 20px ${getFontStack('gazette')}`]
      : []
    ).map((font) => [font, news] as const),
  ];
}

export function hasFonts(data: TradeCardData): boolean {
  return listNeededFonts(data).every(([font, text]) => document.fonts.check(font, text));
}

/** Loads the fonts. One that fails to load is replaced by the next font of its family. */
export async function loadFonts(data: TradeCardData): Promise<void> {
  await Promise.allSettled(listNeededFonts(data).map(([font, text]) => document.fonts.load(font, text)));
}

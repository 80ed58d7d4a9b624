/**
 * Loads the fonts before a trade card is drawn, because drawing on a canvas doesn't wait for them. Browsers load only
 * the parts of a font that a text needs, so each font is requested with the texts of the card.
 */
import type { TradeCardData } from '../../forms/trade-card/trade-card-data';
import { createTradeCardTexts } from '../../forms/trade-card/trade-card-texts';
import { getFontStack } from '../../foundation/text/fonts';
import { getTickerFont, getInterfaceFont, getCardSkin } from './look';
import { getHeadlines } from './scenes/newspaper';

function listNeededFonts(data: TradeCardData): (readonly [font: string, text: string])[] {
  // The texts include those of both options, because a click on one of the options draws the card at once.
  const { kind, figure, rows, under, score, good } = createTradeCardTexts({ ...data, show: { cost: true, pnl: true } });
  const text = [data.ticker, data.name, kind, figure, under, score, ...rows.flat()].join('');
  const family = getInterfaceFont();
  const news = Object.values(getHeadlines(good)).join('');
  return [
    ...[500, 700].map((weight) => [`${weight} 20px ${family}`, text] as const),
    [`800 20px ${getTickerFont()}`, data.ticker],
    ...(getCardSkin() === 'wallst'
      ? [`700 20px ${getFontStack('narrow')}`, `italic 700 20px ${getFontStack('gazette')}`]
      : []
    ).map((font) => [font, news] as const),
  ];
}

export function hasFonts(data: TradeCardData): boolean {
  return listNeededFonts(data).every(([font, text]) => document.fonts.check(font, text));
}

/**
 * Loads the fonts that the card needs. If a font fails to load, the card is drawn with the next font of the same font
 * stack.
 */
export async function loadFonts(data: TradeCardData): Promise<void> {
  await Promise.allSettled(listNeededFonts(data).map(([font, text]) => document.fonts.load(font, text)));
}

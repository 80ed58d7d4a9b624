/** A surface doesn't wait for a font, and a font comes in pieces by alphabet: so each is asked for with the card's own texts. */
import type { TradeCardData } from '../../forms/trade-card/data';
import { createTradeCardTexts } from '../../forms/trade-card/words';
import { getFontStack } from '../../foundation/text/fonts';
import { displayFont, interfaceFont, skin } from './look';
import { headlines } from './scenes/newspaper';

function wanted(data: TradeCardData): (readonly [font: string, text: string])[] {
  // With both ticks: a tick draws at once.
  const { kind, figure, rows, under, score, good } = createTradeCardTexts({ ...data, show: { cost: true, pnl: true } });
  const text = [data.ticker, data.name, kind, figure, under, score, ...rows.flat()].join('');
  const family = interfaceFont();
  const news = Object.values(headlines(good)).join('');
  return [
    ...[500, 700].map((weight) => [`${weight} 20px ${family}`, text] as const),
    [`800 20px ${displayFont()}`, data.ticker],
    ...(skin() === 'wallst'
      ? [`700 20px ${getFontStack('narrow')}`, `italic 700 20px ${getFontStack('gazette')}`]
      : []
    ).map((font) => [font, news] as const),
  ];
}

export function hasFonts(data: TradeCardData): boolean {
  return wanted(data).every(([font, text]) => document.fonts.check(font, text));
}

/** A font that doesn't come leaves the next one of its family. */
export async function loadFonts(data: TradeCardData): Promise<void> {
  await Promise.allSettled(wanted(data).map(([font, text]) => document.fonts.load(font, text)));
}

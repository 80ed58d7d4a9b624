/** The sheet of quantities and prices, and which assets a workbook has at all. */
import type { Asset, DayView } from '../../diary/types';
import { SHEETS, WORDS } from '../monthly/layout';
import type { Workbook } from '../write/workbook';
import { DayTable } from './day-table';
import type { Period } from './period';
import { banner, F_PX, F_QTY, F_RATE, nameWidth } from './styles';

/** As the user's workbooks have them. Others follow by the alphabet. */
const ORDER = ['BTC', 'ETH', 'SOL', 'BNB', 'XMR', 'XAUT', 'COINon', 'MSTRon', 'CRCLon', 'USDT', 'USDC'];
const rank = (id: string): number => (ORDER.includes(id) ? ORDER.indexOf(id) : ORDER.length);

export interface Holdings extends Pick<Period, 'unitsBetween'> {
  /** The rows that know their assets. */
  days: readonly DayView[];
  assets: readonly Asset[];
}

export function holdingsOf({ rows, asset, unitsBetween }: Period): Holdings {
  const days = rows.filter(({ a }) => a && Object.keys(a).length > 0);
  const held = new Set<string>();
  for (const { a = {} } of days) for (const id in a) if (a[id]?.q) held.add(id);
  const assets = [...held]
    .toSorted((a, b) => rank(a) - rank(b) || a.localeCompare(b))
    .flatMap((id) => asset(id) ?? [])
    .filter(({ kind }) => kind !== 'manual');
  return { days, assets, unitsBetween };
}

/** The price stands in the next one. */
export function quantityColumn(place: number): number {
  return 1 + 2 * place;
}

export function quantitiesSheet(workbook: Workbook, { days, assets }: Holdings): void {
  const table = new DayTable(workbook.sheet(SHEETS.quantities), days);
  table.sheet.tab = '2F80FF';
  table.title(0, 2 * assets.length, WORDS.quantities, { ...banner(), size: 13 });
  table.dates(0, WORDS.latest);
  for (const [place, { id, ticker }] of assets.entries()) {
    const at = quantityColumn(place);
    const quantities = days.map(({ a }) => a?.[id]?.q);
    const prices = days.map(({ a }) => a?.[id]?.p);
    table.column(at, quantities, F_QTY).head(ticker, nameWidth(ticker, 13)).closeWithLast();
    table
      .column(at + 1, prices, id === 'USDT' ? F_RATE : F_PX)
      .subhead(WORDS.price, 11)
      .closeWithLast(F_PX);
  }
}

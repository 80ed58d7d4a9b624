/** The instruments that the user already has: the portfolio's assets with a chart, and the quote list. */
import { getQuoteList } from '../../app/quotes/quote-list';
import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import { getAssetOrQuoteKey } from './tab-layouts';
import { type InstrumentInfo, getInstrumentInfo } from './instrument-info';
import { parseStoredQuote } from './parse-workspace-state';
import type { OpenInstrumentRequest } from './types';

export interface InstrumentGroup {
  title: string;
  rows: InstrumentInfo[];
}

/** Compares two texts by character codes, so that the order is the same in every language. */
export function compareByCharacterCode(a: string, b: string): number {
  return a < b ? -1 : Number(a > b);
}

/** Returns copies of the entries of the quote list, so that later changes of the list don't affect open tabs. */
function getQuoteListRequests(): OpenInstrumentRequest[] {
  return getQuoteList().flatMap((item) => {
    const q = parseStoredQuote(item);
    return q ? [{ q }] : [];
  });
}

export function listChartableAssetsAndQuotes(): InstrumentGroup[] {
  const quantities = engine.qtyNow();
  const getHeldRank = ({ asset }: InstrumentInfo): number => Number((quantities[asset?.id ?? ''] ?? 0) > 0);
  const assets = (engine.get()?.assets ?? []).flatMap(({ id }) => getInstrumentInfo({ a: id }) ?? []);
  return [
    {
      title: T('Портфель'),
      rows: assets.toSorted((a, b) => getHeldRank(b) - getHeldRank(a) || compareByCharacterCode(a.title, b.title)),
    },
    { title: T('Котировки'), rows: getQuoteListRequests().flatMap((request) => getInstrumentInfo(request) ?? []) },
  ].filter(({ rows }) => rows.length > 0);
}

/** Returns the asset or quote that has this key (see `getAssetOrQuoteKey`), or null if it no longer exists. */
export function findAssetOrQuoteByCellKey(cellKey: string): OpenInstrumentRequest | null {
  if (!cellKey.startsWith('a:'))
    return getQuoteListRequests().find((request) => getAssetOrQuoteKey(request) === cellKey) ?? null;
  const a = cellKey.slice(2);
  return engine.asset(a) ? { a } : null;
}

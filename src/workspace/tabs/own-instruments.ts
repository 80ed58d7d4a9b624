/** The instruments that the user already has: the portfolio's assets with a chart, and the quote list. */
import { quoteList } from '../../app/quotes/quote-list';
import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import { keyOf } from './layouts';
import { type InstrumentInfo, meta } from './instrument-info';
import { parseStoredQuote } from './parse-state';
import type { OpenRequest } from './types';

export interface OwnInstrumentGroup {
  title: string;
  rows: InstrumentInfo[];
}

/** Compares two texts by character codes, so that the order is the same in every language. */
export function byCode(a: string, b: string): number {
  return a < b ? -1 : Number(a > b);
}

/** Returns copies, so that later changes of the quote list don't affect open tabs. */
function quotes(): OpenRequest[] {
  return quoteList().flatMap((item) => {
    const q = parseStoredQuote(item);
    return q ? [{ q }] : [];
  });
}

export function getOwnInstruments(): OwnInstrumentGroup[] {
  const quantities = engine.qtyNow();
  const getHeldRank = ({ asset }: InstrumentInfo): number => Number((quantities[asset?.id ?? ''] ?? 0) > 0);
  const assets = (engine.get()?.assets ?? []).flatMap(({ id }) => meta({ a: id }) ?? []);
  return [
    {
      title: T('Портфель'),
      rows: assets.toSorted((a, b) => getHeldRank(b) - getHeldRank(a) || byCode(a.title, b.title)),
    },
    { title: T('Котировки'), rows: quotes().flatMap((request) => meta(request) ?? []) },
  ].filter(({ rows }) => rows.length > 0);
}

/** Returns the asset or quote with a cell key, or null if it no longer exists. */
export function findOpenRequest(cellKey: string): OpenRequest | null {
  if (!cellKey.startsWith('a:')) return quotes().find((request) => keyOf(request) === cellKey) ?? null;
  const a = cellKey.slice(2);
  return engine.asset(a) ? { a } : null;
}

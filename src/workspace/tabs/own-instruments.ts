/** What the person has already: the portfolio's assets that have a chart, and the quote list. */
import { quoteList } from '../../app/quotes/quote-list';
import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import { keyOf } from './layouts';
import { type Meta, meta } from './meta';
import { readQuote } from './stored';
import type { OpenRequest } from './types';

export interface OwnGroup {
  title: string;
  rows: Meta[];
}

/** By character codes, the same in every language. */
export function byCode(a: string, b: string): number {
  return a < b ? -1 : Number(a > b);
}

/** Copies: a later edit of the list changes no tab. */
function quotes(): OpenRequest[] {
  return quoteList().flatMap((item) => {
    const q = readQuote(item);
    return q ? [{ q }] : [];
  });
}

export function ownInstruments(): OwnGroup[] {
  const quantities = engine.qtyNow();
  const held = ({ asset }: Meta): number => Number((quantities[asset?.id ?? ''] ?? 0) > 0);
  const assets = (engine.get()?.assets ?? []).flatMap(({ id }) => meta({ a: id }) ?? []);
  return [
    { title: T('Портфель'), rows: assets.toSorted((a, b) => held(b) - held(a) || byCode(a.title, b.title)) },
    { title: T('Котировки'), rows: quotes().flatMap((request) => meta(request) ?? []) },
  ].filter(({ rows }) => rows.length > 0);
}

/** What a row with this cell key opens, wherever that stands in its list by now. Null when it is gone. */
export function requestOf(key: string): OpenRequest | null {
  if (!key.startsWith('a:')) return quotes().find((request) => keyOf(request) === key) ?? null;
  const a = key.slice(2);
  return engine.asset(a) ? { a } : null;
}

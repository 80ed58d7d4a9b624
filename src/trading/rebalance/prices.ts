/** Loads past closing prices from the app server and caches them. */
import { byTime } from '../../foundation/lists';
import { QZ } from '../../foundation/qz';
import { cut } from '../../market/bars/paged-candles';
import { type BotTimeframe, TF, parseBotTimeframe } from './timeframes';
import type { ClosesByPair, ValueHistory } from './types';

const PAGE = 4900;
const LIMIT = 5000;
const PERIODS_KEPT = 4;

/** Closing prices by period and then by pair. The period that was used last is at the end. */
const memory = new Map<string, Map<string, ValueHistory>>();

/** Returns the cached prices of a period. A period whose last candle hasn't closed isn't cached. */
function remembered(tf: BotTimeframe, from: number, to: number): Map<string, ValueHistory> {
  const name = `${tf}|${from}|${to}`;
  const known = memory.get(name) ?? new Map<string, ValueHistory>();
  memory.delete(name);
  if (to + TF[tf].ms < Date.now()) memory.set(name, known);
  for (const old of [...memory.keys()].slice(0, -PERIODS_KEPT)) memory.delete(old);
  return known;
}

async function load(sym: string, tf: BotTimeframe, from: number, to: number): Promise<ValueHistory> {
  const found: { t: number; close: number }[] = [];
  for (const page of cut({ from, to }, PAGE * TF[tf].ms)) {
    const rows = await QZ.server?.candles(sym, tf, page.from, page.to < to ? page.to - 1 : to, LIMIT);
    for (const [t, , , , close] of rows ?? []) if (t >= from && t <= to && close > 0) found.push({ t, close });
  }
  // If a candle occurs twice, its first row counts.
  return byTime(found.toReversed()).map(({ t, close }) => [t, close]);
}

/**
 * Loads closing prices. `bad` lists the pairs without any price or with a failed request. The promise never rejects.
 */
export async function prices(
  symbols: readonly string[],
  from: number,
  to: number,
  code: string,
): Promise<{ px: ClosesByPair; bad: string[] }> {
  const tf = parseBotTimeframe(code);
  const known = remembered(tf, from, to);
  const px: Record<string, ValueHistory> = Object.create(null);
  await Promise.all(
    symbols.map(async (sym) => {
      const closes = known.get(sym) ?? (await load(sym, tf, from, to).catch(() => null));
      if (closes) known.set(sym, closes);
      if (closes?.length) px[sym] = closes;
    }),
  );
  return { px, bad: symbols.filter((sym) => !px[sym]) };
}

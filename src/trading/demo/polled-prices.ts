/**
 * What has no live trades is only asked for now and then. Another chart of the same thing may show already where such a
 * price goes, so nobody trades at the old one: the first that is asked for after the press counts.
 */
import { app } from '../../app/app';
import { QZ } from '../../foundation/qz';
import { getCandleFeed, isTradingView, YAHOO_FEED } from '../../market/archive/instruments';
import { candles } from '../../market/candles';
import { tv } from '../../market/shares/tv';
import { ticks } from '../../market/ticks';
import type { Instrument } from '../../market/types';
import { splitInstrumentKey } from './prices';

function instrumentOf(key: string): Instrument | null {
  const parts = splitInstrumentKey(key);
  return parts && candles.instrument(...parts);
}

export function isPolled(key: string): boolean {
  const inst = instrumentOf(key);
  return inst !== null && !ticks.supports(inst);
}

/** Whether its market has answered. */
export async function refreshPrice(key: string): Promise<boolean> {
  const inst = instrumentOf(key);
  if (!inst) return false;
  if (!isTradingView(inst)) {
    // The turn that runs now may have asked before.
    await app.tick(true);
    await app.tick(true);
    return true;
  }
  const feeds = [...new Set([getCandleFeed(inst) ?? inst.sym, inst.sym])].filter(
    (feed) => !feed.startsWith(YAHOO_FEED),
  );
  const answers = await tv.quotes(feeds);
  Object.assign(app.tvq, answers);
  QZ.emit('quotes');
  return Object.keys(answers).length > 0;
}

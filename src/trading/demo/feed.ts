/** How live prices reach the demo account, and how the app's loop is asked for them. */
import { isAutomaticWorkAllowed } from '../../app/automatic-work';
import { subscribeToMarket } from '../../app/quotes/watched-markets';
import { engine } from '../../diary/engine';
import { isLeaderTab } from '../../foundation/storage/leader-tab';
import { ex } from '../../market/ex';
import { isPositiveNumber } from '../account/record';
import type { MaybePrice } from '../account/types';
import { demo } from './accounts';
import { saveLastPrice } from './last-price';
import { splitInstrumentKey, getLastReportedPrice } from './prices';
import { canAcceptPrice } from './split-guard';
import { toastOnceSaved, toastFill } from './toasts';

const TOAST_MS = 4000;

const watched = new Set<string>();

/** The instruments with an open order or a position. A diary that never traded isn't given an account for that. */
function traded(): Set<string> {
  const settings = engine.get()?.settings;
  if (settings && !('paper' in settings)) return new Set();
  const account = demo();
  return new Set([...account.openOrders().map(({ key }) => key), ...account.positions().map(([key]) => key)]);
}

/** Those that the archive is to keep for their splits, by their tickers. */
export function getTradedShareTickers(): string[] {
  return [...traded()].flatMap((key) => {
    const [source, symbol] = splitInstrumentKey(key) ?? [];
    return source === 'tv' && symbol ? [symbol] : [];
  });
}

function pass(key: string, price: number, quotedAt?: number): void {
  // Every tab sees the same prices, and each would fill the same order.
  if (!isLeaderTab() || !isAutomaticWorkAllowed()) return;
  const account = demo();
  if (!canAcceptPrice(account, key, price)) return;
  if (account.position(key)) saveLastPrice(key, price);
  const fills = account.tick(key, price, price, price, Date.now(), quotedAt);
  for (const fill of fills) toastFill(account, fill, TOAST_MS);
  for (const text of fills.unpaid ?? []) toastOnceSaved(account, text, 'err', TOAST_MS);
  // In cross mode one lost position may take the others along, which have heard their prices already.
  if (fills.some(({ liq }) => liq)) check();
}

/** `quotedAt`: when the price arrived, unless that is now. */
export function feed(key: string, price: MaybePrice, quotedAt?: number): void {
  if (isPositiveNumber(price) && traded().has(key)) pass(key, price, quotedAt);
}

/** Again what it was told last: its orders may be another tab's, or have come with the cloud copy. */
export function check(): void {
  for (const key of traded()) {
    const quote = getLastReportedPrice(key);
    if (quote) pass(key, quote.p, quote.ts);
  }
}

/** Has the app's loop poll them, also while no chart shows them. */
export function watch(): void {
  for (const key of traded()) {
    const parts = !watched.has(key) && splitInstrumentKey(key);
    if (!parts) continue;
    watched.add(key);
    const [source, symbol] = parts;
    if (source === 'tv') subscribeToMarket(symbol, 'tv');
    else subscribeToMarket(ex.marketKey(source, symbol));
  }
}

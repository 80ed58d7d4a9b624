/** Passes live prices to the demo account, and makes the app poll the prices that the account needs. */
import { areAutomaticDiaryEditsAllowed } from '../../app/automatic-edits';
import { startPollingMarket } from '../../app/quotes/watched-markets';
import { engine } from '../../diary/engine';
import { isLeaderTab } from '../../foundation/storage/leader-tab';
import { ex } from '../../market/ex';
import { isPositiveNumber } from '../account/record';
import type { MaybePrice } from '../account/types';
import { getDemoAccount } from './accounts';
import { saveLastPriceAtIntervals } from './last-price';
import { splitInstrumentKey, getLatestPriceEvenIfSplitSuspected } from './prices';
import { applySplitsIfPriceIsPlausible } from './split-guard';
import { showToastOnceAccountSaved, showFillToast } from './order-toasts';

const TOAST_MS = 4000;

const polledKeys = new Set<string>();

/**
 * Returns the instruments with an open order or position. If the diary has no demo account yet, this doesn't create
 * one.
 */
function getTradedKeys(): Set<string> {
  const settings = engine.get()?.settings;
  if (settings && !('paper' in settings)) return new Set();
  const account = getDemoAccount();
  return new Set([...account.openOrders().map(({ key }) => key), ...account.positions().map(([key]) => key)]);
}

/**
 * Returns the tickers of shares with an open order or position in the demo account. Their candles stay in the archive,
 * because share splits are detected with them.
 */
export function getDemoAccountStockTickers(): string[] {
  return [...getTradedKeys()].flatMap((key) => {
    const [source, symbol] = splitInstrumentKey(key) ?? [];
    return source === 'tv' && symbol ? [symbol] : [];
  });
}

function applyPrice(key: string, price: number, quotedAt?: number): void {
  // Every tab receives the same prices, so only the leader tab may fill orders.
  if (!isLeaderTab() || !areAutomaticDiaryEditsAllowed()) return;
  const account = getDemoAccount();
  if (!applySplitsIfPriceIsPlausible(account, key, price)) return;
  if (account.position(key)) saveLastPriceAtIntervals(key, price);
  const fills = account.tick(key, price, price, price, Date.now(), quotedAt);
  for (const fill of fills) showFillToast(account, fill, TOAST_MS);
  for (const text of fills.unpaid ?? []) showToastOnceAccountSaved(account, text, 'err', TOAST_MS);
  // In cross mode a liquidation can cause liquidations of other positions, whose prices have already been processed, so
  // all positions are checked again.
  if (fills.some(({ liq }) => liq)) recheckDemoAccountPrices();
}

/**
 * Passes a new price to the demo account, if the account has an open order or position in the instrument. `quotedAt` is
 * when the price was received, by default now.
 */
export function passPriceToDemoAccount(instrumentKey: string, price: MaybePrice, quotedAt?: number): void {
  if (isPositiveNumber(price) && getTradedKeys().has(instrumentKey)) applyPrice(instrumentKey, price, quotedAt);
}

/**
 * Processes the last known prices again, for example because another tab or the synchronisation may have added orders.
 */
export function recheckDemoAccountPrices(): void {
  for (const key of getTradedKeys()) {
    const quote = getLatestPriceEvenIfSplitSuspected(key);
    if (quote) applyPrice(key, quote.p, quote.ts);
  }
}

/** Makes the app poll the prices of instruments with an open order or position, even if no chart shows them. */
export function pollTradedInstruments(): void {
  for (const key of getTradedKeys()) {
    const parts = !polledKeys.has(key) && splitInstrumentKey(key);
    if (!parts) continue;
    polledKeys.add(key);
    const [source, symbol] = parts;
    if (source === 'tv') startPollingMarket(symbol, 'tv');
    else startPollingMarket(ex.marketKey(source, symbol));
  }
}

/** Requests liquidations from the app's server. The parameters are encoded texts such as "key=value". */
import { store } from '../../foundation/store';
import { fetchFromServer } from '../requests/app-server';
import type { LiquidationFeed, LiquidationSummary } from './types';

const COINS_FILE = 'qz-liq-syms';

const buildPath = (path: string, parameters: readonly string[]): string =>
  parameters.length > 0 ? `${path}?${parameters.join('&')}` : path;

/** Requests a list of single liquidations: newest first, or oldest first with the parameter `after`. */
export async function fetchLiquidationFeed(parameters: readonly string[] = []): Promise<LiquidationFeed> {
  const answer = await fetchFromServer<Partial<LiquidationFeed>>(buildPath('/liq', parameters), 12_000);
  return { ...answer, items: answer.items ?? [], last: answer.last ?? 0 };
}

/** Requests the totals of the liquidations in a period. */
export function fetchLiquidationSummary<Answer extends LiquidationSummary = LiquidationSummary>(
  parameters: readonly string[] = [],
): Promise<Answer> {
  return fetchFromServer(buildPath('/liq/summary', parameters), 15_000);
}

export function loadStoredLiquidatedCoins(): string[] {
  const coins = store.loadAux(COINS_FILE);
  return Array.isArray(coins) ? coins.map(String) : [];
}

/** Updates the stored list of coins that had liquidations. After a failed request the old list stays. */
export async function refreshLiquidatedCoins(): Promise<void> {
  const answer = await fetchFromServer<{ syms?: unknown }>('/liq/syms', 12_000).catch(() => null);
  if (Array.isArray(answer?.syms)) store.saveAux(COINS_FILE, answer.syms);
}

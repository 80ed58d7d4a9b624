/** The liquidations that the app's server holds. A piece of a query is "key=value", encoded already. */
import { store } from '../../foundation/store';
import { askServer } from '../asking/own-server';
import type { Feed, Summary } from './types';

const COINS = 'qz-liq-syms';

const pathOf = (path: string, pieces: readonly string[]): string =>
  pieces.length > 0 ? `${path}?${pieces.join('&')}` : path;

export async function feed(pieces: readonly string[] = []): Promise<Feed> {
  const answer = await askServer<Partial<Feed>>(pathOf('/liq', pieces), 12_000);
  return { ...answer, items: answer.items ?? [], last: answer.last ?? 0 };
}

export function summary<Answer extends Summary = Summary>(pieces: readonly string[] = []): Promise<Answer> {
  return askServer(pathOf('/liq/summary', pieces), 15_000);
}

export function keptCoins(): string[] {
  const coins = store.loadAux(COINS);
  return Array.isArray(coins) ? coins.map(String) : [];
}

/** Without an answer the kept list stays. */
export async function refreshCoins(): Promise<void> {
  const answer = await askServer<{ syms?: unknown }>('/liq/syms', 12_000).catch(() => null);
  if (Array.isArray(answer?.syms)) store.saveAux(COINS, answer.syms);
}

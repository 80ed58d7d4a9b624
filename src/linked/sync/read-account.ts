/** Fetches a snapshot of a linked account or wallet, with prices for its events. */
import type { AccountLink, EpochMilliseconds } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { market } from '../binance/pairs';
import { createTradePageLimiter, snapshot as readBinance } from '../binance/snapshot';
import type { RefusedLists } from '../binance/transfers';
import { LinkError } from '../link/errors';
import { linkName, retired } from '../link/exchanges';
import { getReadingStart } from '../link/link';
import type { LinkedAccountSnapshot } from '../link/types';
import { snapshot as readOkx } from '../okx/history';
import { createSignedFetch } from '../vault/call';
import { snapshot as readWallet } from '../wallet/snapshot';
import { fetchDailyCloses, fillPx, listCoinsWithdrawnToday } from './snapshot-prices';
import type { CancellableReading } from './cancellable-reading';

/** The lists that Binance has refused, by the key's id. */
const refusals = new Map<string, RefusedLists>();
const turn = createTradePageLimiter();

async function unpriced(
  link: AccountLink,
  keyId: string,
  at: EpochMilliseconds,
  isWholeHistory: boolean,
  reading: CancellableReading,
): Promise<LinkedAccountSnapshot> {
  const signedFetch = reading.asking(createSignedFetch(keyId));
  if (link.ex === 'okx') return readOkx(signedFetch, at, isWholeHistory, getReadingStart(link));
  if (link.ex === 'wallet') return readWallet(link, at, isWholeHistory, getReadingStart(link));
  if (link.ex === 'binance') {
    const refusedLists = refusals.get(keyId) ?? {};
    refusals.set(keyId, refusedLists);
    const onProgress = (part: number): void => void (reading.part = part);
    return readBinance(
      { ask: signedFetch, prices: market().then(({ px }) => px), refused: refusedLists, turn, progress: onProgress },
      link,
      at,
      isWholeHistory,
    );
  }
  throw createUnsupportedError(link);
}

export function createUnsupportedError(link: AccountLink): LinkError {
  if (!retired(link.ex)) return new LinkError(T('Эта биржа пока не поддерживается'), 'ex');
  const message = T(
    'Подключение {ex} больше не поддерживается. Портфель можно сделать обычным: «Ещё» → «Сделать обычным портфелем».',
    { ex: linkName(link) },
  );
  return new LinkError(message, 'retired');
}

export async function read(
  link: AccountLink,
  keyId: string,
  at: EpochMilliseconds,
  isWholeHistory: boolean,
  reading: CancellableReading,
): Promise<LinkedAccountSnapshot> {
  const snapshot = await unpriced(link, keyId, at, isWholeHistory, reading);
  // The prices in Binance's list of pairs may be hours old.
  const holdings = [...snapshot.holdings, ...listCoinsWithdrawnToday(link, snapshot)];
  const [closes] = await Promise.all([fetchDailyCloses(link, snapshot), fillPx(holdings, link.ex === 'binance')]);
  return { ...snapshot, holdings, closes };
}

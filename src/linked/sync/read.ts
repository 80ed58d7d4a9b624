/** Reads a link's account by its own reader, and prices what that found. */
import type { ApiLink, Ms } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { market } from '../binance/pairs';
import { pagesOfTrades, snapshot as readBinance } from '../binance/snapshot';
import type { Refusals } from '../binance/transfers';
import { LinkError } from '../link/errors';
import { linkName, retired } from '../link/exchanges';
import { readsFrom } from '../link/link';
import type { Snapshot } from '../link/types';
import { snapshot as readOkx } from '../okx/history';
import { askWith } from '../vault/call';
import { snapshot as readWallet } from '../wallet/snapshot';
import { dayCloses, fillPx, withdrawnToday } from './prices';
import type { CancellableReading } from './cancellable-reading';

/** By key. */
const refusals = new Map<string, Refusals>();
const turn = pagesOfTrades();

async function unpriced(
  link: ApiLink,
  keyId: string,
  at: Ms,
  whole: boolean,
  watch: CancellableReading,
): Promise<Snapshot> {
  const ask = watch.asking(askWith(keyId));
  if (link.ex === 'okx') return readOkx(ask, at, whole, readsFrom(link));
  if (link.ex === 'wallet') return readWallet(link, at, whole, readsFrom(link));
  if (link.ex === 'binance') {
    const refused = refusals.get(keyId) ?? {};
    refusals.set(keyId, refused);
    const progress = (part: number): void => void (watch.part = part);
    return readBinance({ ask, prices: market().then(({ px }) => px), refused, turn, progress }, link, at, whole);
  }
  throw unserved(link);
}

export function unserved(link: ApiLink): LinkError {
  if (!retired(link.ex)) return new LinkError(T('Эта биржа пока не поддерживается'), 'ex');
  const message = T(
    'Подключение {ex} больше не поддерживается. Портфель можно сделать обычным: «Ещё» → «Сделать обычным портфелем».',
    { ex: linkName(link) },
  );
  return new LinkError(message, 'retired');
}

export async function read(
  link: ApiLink,
  keyId: string,
  at: Ms,
  whole: boolean,
  watch: CancellableReading,
): Promise<Snapshot> {
  const snapshot = await unpriced(link, keyId, at, whole, watch);
  // Binance's own list of prices may be hours old.
  const holdings = [...snapshot.holdings, ...withdrawnToday(link, snapshot)];
  const [closes] = await Promise.all([dayCloses(link, snapshot), fillPx(holdings, link.ex === 'binance')]);
  return { ...snapshot, holdings, closes };
}

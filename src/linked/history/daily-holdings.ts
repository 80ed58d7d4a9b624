/**
 * Stores what an exchange account held at the last sync of each day. If the history is rebuilt, this shows until when a
 * coin was still in the account.
 */
import type { AccountConnection, SyncedHoldings } from '../../diary/types';
import { getDayOfMoment } from '../../foundation/time/clock';
import { isRecord } from '../../foundation/type-guards';
import { NEGLIGIBLE_QUANTITY } from '../connection/coins';
import { isWallet } from '../connection/exchanges';
import type { LinkedAccountSnapshot } from '../connection/types';

const MAX_DAYS = 370;
const DIGITS = 12;

export function readDailyHoldings({ marks }: AccountConnection): SyncedHoldings[] {
  const listed: unknown[] = Array.isArray(marks) ? marks : [];
  return listed.filter((one): one is SyncedHoldings => Array.isArray(one) && one[0] > 0 && isRecord(one[1]));
}

export function recordDailyHoldings(connection: AccountConnection, { at, holdings }: LinkedAccountSnapshot): void {
  if (isWallet(connection)) return;
  const held = holdings
    .filter(({ qty }) => qty > NEGLIGIBLE_QUANTITY)
    .map(({ code, qty }) => [code, Number(qty.toPrecision(DIGITS))]);
  const marks = readDailyHoldings(connection).filter(([moment]) => moment < at);
  const newest = marks.at(-1);
  if (newest && getDayOfMoment(newest[0]) === getDayOfMoment(at)) marks.pop();
  connection.marks = [...marks, [at, Object.fromEntries(held)] satisfies SyncedHoldings].slice(-MAX_DAYS);
}

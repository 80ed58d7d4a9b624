/**
 * Adds withdrawals that are missing in an exchange's history, when the history results in more coins than the account
 * holds. If a later deposit may have brought coins back, their withdrawal is dated right before this deposit. The
 * withdrawal of the other coins is dated as early as possible, but after the last sync that still found them, and so
 * that no later balance becomes negative.
 */
import { copyLedgerState } from '../../diary/document/computed-diary';
import type { DiaryIndex } from '../../diary/document/diary-index';
import { UNIT_EPSILON, forEachNetUnitChange } from '../../diary/ledger/allocation';
import { applyOperation } from '../../diary/ledger/apply-operation';
import type { Amounts, Asset, LedgerState, EpochMilliseconds, Operation } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { getQuantityRoundingTolerance } from '../connection/coins';
import { findConnectionType, getConnectionName } from '../connection/exchanges';
import { parseNumberOrZero, parseNonNegativeNumberOrZero } from '../connection/parse-fields';
import { type LinkedAccount, createOperationId, getOperationIdWithoutPrefix, setOperationTime } from './linked-account';
import { sortOperationsByTime } from './event-ops';
import { getTrustedReadingsStart } from './earlier-readings';
import { readDailyHoldings } from './daily-holdings';

const MIN_VALUE = 0.01;
/**
 * An inferred withdrawal is dated this many milliseconds after the operation or sync that it follows, or earlier if the
 * next operation comes sooner. Withdrawals of coins that a later deposit brought back are dated right before that
 * deposit instead.
 */
const WITHDRAWAL_DELAY = 1000;

interface BalanceChange {
  op: Operation;
  before: number;
  after: number;
  /**
   * The app adds withdrawals that are missing in the exchange's history. This is how many units the withdrawals added
   * before this operation have taken in total.
   */
  withdrawn: number;
}

interface Surplus {
  code: string;
  asset: Asset;
  units: number;
  changes: BalanceChange[];
  /** The coins had left the account before this time. */
  until: EpochMilliseconds;
}

type AddWithdrawal = (units: number, moment: EpochMilliseconds, key: string, beside: Operation) => void;

function findSurpluses(account: LinkedAccount, finalUnits: Readonly<Amounts>): Surplus[] {
  return account.listCoins().flatMap(([code, asset]) => {
    const total = finalUnits[asset.id] ?? 0;
    const units = total - account.getHeldUnits(code);
    const worth = units * account.getCurrentPrice(code);
    return units > getQuantityRoundingTolerance(total) && !(worth > 0 && worth < MIN_VALUE)
      ? { code, asset, units, changes: [], until: account.snapshot.at }
      : [];
  });
}

function recordChanges(
  index: DiaryIndex,
  state: LedgerState,
  all: readonly Operation[],
  coins: readonly Surplus[],
): void {
  const byId = new Map(coins.map(({ asset, changes }) => [asset.id, changes]));
  for (const op of sortOperationsByTime(all)) {
    forEachNetUnitChange(applyOperation(index, op, state).moves, (id, change) => {
      const after = state.q[id] ?? 0;
      if (Math.abs(change) > UNIT_EPSILON) byId.get(id)?.push({ op, before: after - change, after, withdrawn: 0 });
    });
  }
}

/**
 * Limits a coin's inferred withdrawals to the time before the account was connected, if the account held enough units
 * then. Later withdrawals were already recorded as corrections by regular readings.
 */
function limitToTimeBeforeConnecting(coin: Surplus, connected: EpochMilliseconds): Surplus {
  if (connected === Infinity) return coin;
  const changes = coin.changes.filter(({ op }) => op.t <= connected);
  const had = changes.at(-1)?.after ?? 0;
  return had < coin.units - getQuantityRoundingTolerance(had)
    ? coin
    : { ...coin, changes, until: Math.min(coin.until, connected) };
}

/** Returns for each index the smallest value at this index or a later one. */
function getMinimaFromEach(values: readonly number[]): number[] {
  const least = values.slice();
  for (let k = least.length - 2; k >= 0; k--) least[k] = Math.min(least[k] ?? Infinity, least[k + 1] ?? Infinity);
  return least;
}

/**
 * Adds missing withdrawals of coins that were deposited again later. Each withdrawal is dated right before the deposit.
 * Returns how many units were withdrawn in total.
 */
function withdrawBeforeDeposits({ units, changes }: Surplus, addWithdrawal: AddWithdrawal): number {
  const least = getMinimaFromEach(changes.map(({ after }) => after));
  let withdrawn = 0;
  changes.forEach((change, k) => {
    const { op, before, after } = change;
    const previous = changes[k - 1];
    const take = Math.min(units, before, least[k] ?? 0) - withdrawn;
    if (previous && op.type === 'deposit' && after > before && take > getQuantityRoundingTolerance(units)) {
      withdrawn += take;
      addWithdrawal(take, Math.max(op.t - 1, previous.op.t), 'b', op);
    }
    change.withdrawn = withdrawn;
  });
  return withdrawn;
}

/**
 * Returns the time of the latest sync at which the account still held the units that are missing from it now. Only
 * syncs later than `after` count. Returns 0 if there is none.
 */
function findLastSeen(
  account: LinkedAccount,
  { code, changes, until }: Surplus,
  rest: number,
  after: EpochMilliseconds,
): EpochMilliseconds {
  const saw = readDailyHoldings(account.connection).filter(([moment, held]) => {
    if (moment <= after || moment >= until || !Object.hasOwn(held, code)) return false;
    const then = changes.findLast(({ op }) => op.t <= moment);
    return parseNumberOrZero(held[code]) >= (then ? then.after - then.withdrawn : 0) - rest / 2;
  });
  return Math.max(0, ...saw.map(([moment]) => moment));
}

function withdrawRest(account: LinkedAccount, coin: Surplus, rest: number, addWithdrawal: AddWithdrawal): void {
  const { changes, units } = coin;
  // `least` contains the lowest balance from each change on. Each balance is reduced by the withdrawals that were added
  // before the next change.
  const least = getMinimaFromEach(changes.map((change, k) => change.after - (changes[k + 1] ?? change).withdrawn));
  const earliest = least.findIndex((held) => held >= rest - getQuantityRoundingTolerance(units));
  let j = earliest < 0 ? changes.length - 1 : earliest;
  const momentOf = (k: number): EpochMilliseconds => changes[k]?.op.t ?? Infinity;
  const seen = findLastSeen(account, coin, rest, momentOf(j));
  while (momentOf(j + 1) <= seen) j++;
  const soon = Math.max(momentOf(j), seen) + WITHDRAWAL_DELAY;
  const moment = soon < momentOf(j + 1) ? soon : Math.max(momentOf(j), Math.min(seen + 1, momentOf(j + 1) - 1));
  const follows = changes[j];
  if (follows) addWithdrawal(rest, moment, 'a', follows.op);
}

/**
 * Creates withdrawals for units that the account should still hold according to its events, but doesn't. `start` is the
 * state before `ops`. `finalUnits` are the units of each coin that result from the account's events.
 */
export function inferUnrecordedWithdrawals(
  account: LinkedAccount,
  index: DiaryIndex,
  start: LedgerState,
  ops: readonly Operation[],
  finalUnits: Readonly<Amounts>,
): Operation[] {
  const { connection, snapshot } = account;
  const coins = findSurpluses(account, finalUnits);
  if (coins.length > 0) recordChanges(index, copyLedgerState(start), ops, coins);
  const ex = getConnectionName(connection);
  const note = T(findConnectionType(connection.ex)?.unrecordedWithdrawalNote ?? '', { ex });
  const made: Operation[] = [];
  for (const coin of coins.map((one) => limitToTimeBeforeConnecting(one, getTrustedReadingsStart(account)))) {
    const { code, asset, units, changes } = coin;
    const addWithdrawal: AddWithdrawal = (qty, moment, key, beside) => {
      const t = Math.min(moment, snapshot.at);
      const id = createOperationId(
        connection,
        'gapout',
        `${code}-${key}${getOperationIdWithoutPrefix(connection, beside)}`,
      );
      const price = account.getPriceAt(code, t) || parseNonNegativeNumberOrZero(changes[0]?.op.price);
      made.push(
        setOperationTime(
          { id, type: 'withdraw', asset: asset.id, qty, price, cat: account.getCategory(asset), api: 'gapout', note },
          t,
        ),
      );
    };
    const rest = units - withdrawBeforeDeposits(coin, addWithdrawal);
    if (rest > getQuantityRoundingTolerance(units) && changes.length > 0)
      withdrawRest(account, coin, rest, addWithdrawal);
  }
  return made;
}

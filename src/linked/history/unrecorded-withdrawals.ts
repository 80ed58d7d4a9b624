/**
 * Infers withdrawals when an exchange's history contains more coins than the account holds. First, coins are withdrawn
 * right before deposits that brought them back. The rest is withdrawn at the earliest time from which the balance
 * always covers it, but after the last sync that still found it. Balances therefore never become negative.
 */
import { copyLedgerState } from '../../diary/document/computed-diary';
import type { DiaryIndex } from '../../diary/document/diary-index';
import { UNIT_EPSILON, forEachUnitChange } from '../../diary/ledger/allocation';
import { applyOp } from '../../diary/ledger/apply-operation';
import type { Amounts, Asset, LedgerState, EpochMilliseconds, Operation } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { getDustThreshold } from '../link/coins';
import { linkName } from '../link/exchanges';
import { parseNumberOrZero, parseNonNegativeNumber } from '../link/parse-fields';
import { type Account, opId, getOpIdSuffix, stamp } from './account';
import { sortOpsByTime } from './events';
import { getReconciledSince } from './earlier-readings';
import { dailyHoldingsOf } from './daily-holdings';

const CENT = 0.01;
/** The time between the last operation or sync with the coins and their withdrawal, in milliseconds. */
const SOON_MS = 1000;

/** An operation that changed the balance of a coin. */
interface Change {
  op: Operation;
  before: number;
  after: number;
  /** How many units have been withdrawn before this operation. */
  gone: number;
}

interface Surplus {
  code: string;
  asset: Asset;
  units: number;
  changes: Change[];
  /** The coins had left the account before this time. */
  until: EpochMilliseconds;
}

type Leave = (units: number, moment: EpochMilliseconds, key: string, beside: Operation) => void;

function surpluses(account: Account, finalUnits: Readonly<Amounts>): Surplus[] {
  return account.coins().flatMap(([code, asset]) => {
    const total = finalUnits[asset.id] ?? 0;
    const units = total - account.held(code);
    const worth = units * account.pxNow(code);
    return units > getDustThreshold(total) && !(worth > 0 && worth < CENT)
      ? { code, asset, units, changes: [], until: account.snapshot.at }
      : [];
  });
}

function replay(index: DiaryIndex, state: LedgerState, all: readonly Operation[], coins: readonly Surplus[]): void {
  const byId = new Map(coins.map(({ asset, changes }) => [asset.id, changes]));
  for (const op of sortOpsByTime(all)) {
    forEachUnitChange(applyOp(index, op, state).moves, (id, change) => {
      const after = state.q[id] ?? 0;
      if (Math.abs(change) > UNIT_EPSILON) byId.get(id)?.push({ op, before: after - change, after, gone: 0 });
    });
  }
}

/**
 * Since the account was connected, readings have recorded all changes as corrections. Coins that were there before must
 * have been withdrawn before.
 */
function beforeConnected(coin: Surplus, connected: EpochMilliseconds): Surplus {
  if (connected === Infinity) return coin;
  const changes = coin.changes.filter(({ op }) => op.t <= connected);
  const had = changes.at(-1)?.after ?? 0;
  return had < coin.units - getDustThreshold(had) ? coin : { ...coin, changes, until: Math.min(coin.until, connected) };
}

/** For each index, the smallest value from there to the end. */
function leastFrom(values: readonly number[]): number[] {
  const least = values.slice();
  for (let k = least.length - 2; k >= 0; k--) least[k] = Math.min(least[k] ?? Infinity, least[k + 1] ?? Infinity);
  return least;
}

/** Returns how many units were withdrawn. */
function beforeDeposits({ units, changes }: Surplus, addWithdrawal: Leave): number {
  const least = leastFrom(changes.map(({ after }) => after));
  let withdrawn = 0;
  changes.forEach((change, k) => {
    const { op, before, after } = change;
    const previous = changes[k - 1];
    const take = Math.min(units, before, least[k] ?? 0) - withdrawn;
    if (previous && op.type === 'deposit' && after > before && take > getDustThreshold(units)) {
      withdrawn += take;
      addWithdrawal(take, Math.max(op.t - 1, previous.op.t), 'b', op);
    }
    change.gone = withdrawn;
  });
  return withdrawn;
}

/** The last sync after a moment that still found the coins in the account, or 0. */
function lastSeen(
  account: Account,
  { code, changes, until }: Surplus,
  rest: number,
  after: EpochMilliseconds,
): EpochMilliseconds {
  const saw = dailyHoldingsOf(account.link).filter(([moment, held]) => {
    if (moment <= after || moment >= until || !Object.hasOwn(held, code)) return false;
    const then = changes.findLast(({ op }) => op.t <= moment);
    return parseNumberOrZero(held[code]) >= (then ? then.after - then.gone : 0) - rest / 2;
  });
  return Math.max(0, ...saw.map(([moment]) => moment));
}

function theRest(account: Account, coin: Surplus, rest: number, addWithdrawal: Leave): void {
  const { changes, units } = coin;
  // The balance after each change, reduced by the withdrawals before the next one.
  const least = leastFrom(changes.map((change, k) => change.after - (changes[k + 1] ?? change).gone));
  const earliest = least.findIndex((held) => held >= rest - getDustThreshold(units));
  let j = earliest < 0 ? changes.length - 1 : earliest;
  const momentOf = (k: number): EpochMilliseconds => changes[k]?.op.t ?? Infinity;
  const seen = lastSeen(account, coin, rest, momentOf(j));
  while (momentOf(j + 1) <= seen) j++;
  const soon = Math.max(momentOf(j), seen) + SOON_MS;
  const moment = soon < momentOf(j + 1) ? soon : Math.max(momentOf(j), Math.min(seen + 1, momentOf(j + 1) - 1));
  const follows = changes[j];
  if (follows) addWithdrawal(rest, moment, 'a', follows.op);
}

/**
 * `start` are the holdings before the operations `all`, and `finalUnits` the holdings after them without the opening
 * balances.
 */
export function inferWithdrawals(
  account: Account,
  index: DiaryIndex,
  start: LedgerState,
  ops: readonly Operation[],
  finalUnits: Readonly<Amounts>,
): Operation[] {
  const { link, snapshot } = account;
  const coins = surpluses(account, finalUnits);
  if (coins.length > 0) replay(index, copyLedgerState(start), ops, coins);
  const ex = linkName(link);
  const note =
    link.ex === 'okx'
      ? T('Вывод без записи в истории {ex}: перевод на субсчёт, стейкинг или переименование монеты', { ex })
      : T('Вывод без записи в истории {ex}: перевод на фьючерсы, к брокеру или вывод, который ключ не читает', { ex });
  const made: Operation[] = [];
  for (const coin of coins.map((one) => beforeConnected(one, getReconciledSince(account)))) {
    const { code, asset, units, changes } = coin;
    const addWithdrawal: Leave = (qty, moment, key, beside) => {
      const t = Math.min(moment, snapshot.at);
      const id = opId(link, 'gapout', `${code}-${key}${getOpIdSuffix(link, beside)}`);
      const price = account.pxOn(code, t) || parseNonNegativeNumber(changes[0]?.op.price);
      made.push(
        stamp({ id, type: 'withdraw', asset: asset.id, qty, price, cat: account.cat(asset), api: 'gapout', note }, t),
      );
    };
    const rest = units - beforeDeposits(coin, addWithdrawal);
    if (rest > getDustThreshold(units) && changes.length > 0) theRest(account, coin, rest, addWithdrawal);
  }
  return made;
}

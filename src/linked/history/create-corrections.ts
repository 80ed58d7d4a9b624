/**
 * Creates corrections for differences between the account and the diary. An existing correction is updated instead if
 * it is the coin's last operation, and if it was made on the same day or had removed a coin that is now back.
 */
import type { AccountConnection, Operation } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { DAY } from '../../foundation/time/durations';
import { getQuantityRoundingTolerance } from '../connection/coins';
import { findConnectionType, isWallet, getConnectionName } from '../connection/exchanges';
import { parseNonNegativeNumberOrZero } from '../connection/parse-fields';
import { type LinkedAccount, createOperationId, setOperationTime } from './linked-account';
import { calculateLedgerStateFromOperations } from './whole-history';

/**
 * No correction is created if a coin's balance in the account differs from the diary by units worth fewer dollars than
 * this.
 */
const MIN_DIFFERENCE = 0.005;
/** The most that a coin can earn in a day as interest, as a fraction. */
const MAX_DAILY_INTEREST = 0.001;

function getCorrectionNote(connection: AccountConnection, asFlow: boolean): string {
  if (isWallet(connection)) return T('Изменение баланса адреса: пополнение или вывод');
  const values = { ex: getConnectionName(connection) };
  return asFlow
    ? T('Изменение по данным {ex}: пополнение, вывод или перевод', values)
    : T('Изменение по данным {ex}: проценты, комиссии, фьючерсы, переводы', values);
}

/**
 * Returns the price of a correction that counts as a deposit or withdrawal. This is normally the current price. If the
 * diary has a negative quantity of the coin, units were sold or withdrawn whose purchase isn't recorded. These missing
 * units count with the price of `last`, the coin's last operation, so that the price change since then isn't a gain or
 * loss. The result is then the average price of all units that the correction adds. If a price needed for this average
 * isn't known, the current price is returned.
 */
function getCorrectionPrice(
  { asset = '', qty: found = 0, price: currentPrice = 0 }: Operation,
  held: number,
  last: Operation | undefined,
): number {
  const gone = Math.min(found, -held);
  const earlierPrice = parseNonNegativeNumberOrZero(last?.prices?.[asset]) || parseNonNegativeNumberOrZero(last?.price);
  const isTold = earlierPrice > 0 && (currentPrice > 0 || gone === found);
  return gone > 0 && isTold ? (gone * earlierPrice + (found - gone) * currentPrice) / found : currentPrice;
}

/**
 * Whether a coin that was missing in an earlier reading of the account is back with the same quantity, apart from a
 * little interest. The response of the earlier reading was then incomplete.
 * The two readings must be less than a day apart. Two consecutive readings may be further apart if differences count as
 * income or loss (`asFlow` is false).
 */
function hasReturned(
  connection: AccountConnection,
  gone: Operation,
  { t, qty: found = 0, asFlow }: Operation,
): boolean {
  const isNext = t - gone.t < DAY || (!asFlow && gone.t === connection.last);
  return gone.value === 0 && isNext && Math.abs(found + (gone.qty ?? 0)) <= found * MAX_DAILY_INTEREST;
}

function findLastOps(ops: readonly Operation[]): Map<string | undefined, Operation> {
  const last = new Map<string | undefined, Operation>();
  const note = (id: string | undefined, op: Operation): void => {
    const known = last.get(id);
    if (!known || (op.d === known.d ? op.t >= known.t : op.d > known.d)) last.set(id, op);
  };
  for (const op of ops) {
    note(op.asset, op);
    if (op.toAsset) note(op.toAsset, op);
  }
  return last;
}

/**
 * Returns the corrections that set the diary's quantities to those of the linked account. A correction replaces an
 * existing one with the same id. A correction sets the total quantity, so an earlier deposit or trade that is imported
 * later isn't counted twice.
 */
export function createOrUpdateBalanceCorrections(account: LinkedAccount, ops: Operation[]): Operation[] {
  const { connection, snapshot } = account;
  for (const holding of snapshot.holdings) account.storePrice(holding);
  const state = calculateLedgerStateFromOperations(account, ops).q;
  let last: ReturnType<typeof findLastOps> | undefined;
  const asFlow = findConnectionType(connection.ex)?.flow ?? false;
  return account.listCoins().flatMap(([code, { id: asset }]) => {
    const [value, price] = [account.getHeldUnits(code), account.getCurrentPrice(code)];
    const qty = value - (state[asset] ?? 0);
    if (Math.abs(qty) <= getQuantityRoundingTolerance(value) || (price > 0 && Math.abs(qty) * price < MIN_DIFFERENCE))
      return [];
    const id = createOperationId(connection, 'adj', `${asset}-${snapshot.at}`);
    const note = getCorrectionNote(connection, asFlow);
    const fresh = setOperationTime(
      { id, type: 'adjust', asset, value, qty, price, asFlow, api: 'adjust', note },
      snapshot.at,
    );
    last ??= findLastOps(ops);
    const earlier = last.get(asset);
    if (asFlow) fresh.price = getCorrectionPrice(fresh, state[asset] ?? 0, earlier);
    if (earlier?.api !== 'adjust' || Boolean(earlier.asFlow) !== asFlow) return fresh;
    if (earlier.d !== fresh.d && !hasReturned(connection, earlier, fresh)) return fresh;
    const all = earlier.qty === undefined ? {} : { qty: earlier.qty + qty };
    return setOperationTime({ ...earlier, ...all, value, price: price || earlier.price }, snapshot.at);
  });
}

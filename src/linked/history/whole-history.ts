/**
 * Builds the whole history of an account. If the recorded events don't explain the balances, the missing operations are
 * inferred: opening balances, deposits, and on exchanges also withdrawals.
 */
import { copyLedgerState } from '../../diary/document/computed-diary';
import { DiaryIndex } from '../../diary/document/diary-index';
import { applyOperation } from '../../diary/ledger/apply-operation';
import { computeHoldingsAfterAllOperations } from '../../diary/ledger/ledger';
import type { Amounts, AccountConnection, Asset, LedgerState, EpochMilliseconds, Operation } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { formatUsd } from '../../foundation/text/money';
import { getDayOfMoment } from '../../foundation/time/clock';
import { MINUTE } from '../../foundation/time/durations';
import { hasChainHistory } from '../connection/chains';
import { getQuantityRoundingTolerance, NEGLIGIBLE_QUANTITY } from '../connection/coins';
import { isWallet, getConnectionName } from '../connection/exchanges';
import { parseNonNegativeNumberOrZero } from '../connection/parse-fields';
import { type LinkedAccount, createOperationId, getOperationIdWithoutPrefix, setOperationTime } from './linked-account';
import { createOperationsFromAccountEvents, sortOperationsByTime } from './event-ops';
import { type DiscrepancyByCorrection, recalculateCorrectionQuantities } from './discrepancies';
import { getTrustedReadingsStart } from './earlier-readings';
import { inferUnrecordedWithdrawals } from './unrecorded-withdrawals';
import { adjustOpeningBalanceCosts } from './opening-costs';

/**
 * The smallest value in dollars for which a missing deposit is added to the history. Deposits can be missing if the API
 * key may not read deposits and withdrawals: the account then seems to spend more units than it had. Smaller amounts
 * are added to the opening balance.
 */
const MIN_GAP_VALUE = 0.01;

export function calculateLedgerStateFromOperations({ doc, snapshot }: LinkedAccount, ops: Operation[]): LedgerState {
  return computeHoldingsAfterAllOperations(new DiaryIndex({ ...doc, ops }), getDayOfMoment(snapshot.at));
}

class HistoryReplay {
  /** The replayed events, and the deposits that were inferred because an event used more units than the account had. */
  readonly ops: Operation[] = [];
  /** For each asset, the units that the account must have held before the first event of its history. */
  readonly missingAtStart = new Map<Asset, number>();
  readonly firstPrices = new Map<string, number>();
  gaps = 0;

  constructor(
    private readonly account: LinkedAccount,
    private readonly index: DiaryIndex,
    private readonly state: LedgerState,
    private readonly discrepancies: DiscrepancyByCorrection,
  ) {}

  get units(): Amounts {
    return this.state.q;
  }

  /**
   * Adjusts the quantity that a correction sets, so that the correction adds or removes as many units as before the
   * history was rebuilt.
   */
  private restoreCorrection(op: Operation): Operation {
    const found = this.discrepancies.get(op.id);
    return found === undefined ? op : { ...op, value: (this.units[op.asset ?? ''] ?? 0) + found };
  }

  replayOp(given: Operation): void {
    const op = this.restoreCorrection(given);
    const { type, asset = '', price } = op;
    if ((type === 'buy' || type === 'sell') && price && !this.firstPrices.has(asset))
      this.firstPrices.set(asset, price);
    for (const { id } of applyOperation(this.index, op, this.state).moves) {
      const units = this.units[id] ?? 0;
      const lacking = units < -getQuantityRoundingTolerance(units) && this.index.findAsset(id);
      if (lacking && op.t <= getTrustedReadingsStart(this.account)) this.addMissingDeposit(lacking, -units, op);
    }
    this.ops.push(op);
  }

  addMissingAtStart(asset: Asset, units: number): void {
    this.missingAtStart.set(asset, (this.missingAtStart.get(asset) ?? 0) + units);
  }

  private getPrice(op: Operation, { id, kind, api }: Asset): number {
    if (kind === 'cash') return 1;
    return (
      parseNonNegativeNumberOrZero(op.prices?.[id]) ||
      (op.asset === id && parseNonNegativeNumberOrZero(op.price)) ||
      (api ? this.account.getPriceAt(api.code, op.t) : 0)
    );
  }

  private addMissingDeposit(asset: Asset, qty: number, op: Operation): void {
    const { connection, snapshot } = this.account;
    const price = this.getPrice(op, asset);
    const id = createOperationId(connection, 'gap', `${asset.id}-${getOperationIdWithoutPrefix(connection, op)}`);
    const note = T('Поступление без записи в истории {ex}: ключ не читает пополнения', {
      ex: getConnectionName(connection),
    });
    const gap = setOperationTime(
      { id, type: 'deposit', asset: asset.id, qty, price, cat: this.account.getCategory(asset), api: 'gap', note },
      op.t - 1,
    );
    applyOperation(this.index, gap, this.state);
    if (snapshot.movesOk !== false || (price > 0 && qty * price < MIN_GAP_VALUE))
      return this.addMissingAtStart(asset, qty);
    this.gaps++;
    this.ops.push(gap);
  }
}

/** Returns the note of an opening balance. The note includes the average cost if it is known. */
function getOpeningNote({ connection }: LinkedAccount, cost = 0): string {
  const ex = getConnectionName(connection);
  const ofAddress = hasChainHistory(connection.chain)
    ? T('Остаток до начала истории адреса')
    : T('Баланс адреса при подключении');
  const note = isWallet(connection) ? ofAddress : T('Остаток до начала истории {ex}', { ex });
  const average = T('{a}: {b}', { a: T('средняя цена — по данным {ex}', { ex }), b: formatUsd(cost) });
  return cost > 0 ? `${note} · ${average}` : note;
}

/**
 * Creates the id of a coin's opening balance. Further opening balances of the same coin are numbered, so that all
 * devices create the same ids.
 */
function createOpeningId(connection: AccountConnection, code: string, taken: ReadonlySet<string>): string {
  let id = createOperationId(connection, 'open', code);
  for (let nth = 2; taken.has(id); nth++) id = createOperationId(connection, 'open', `${code}-${nth}`);
  return id;
}

function createOpeningOps(
  account: LinkedAccount,
  replay: HistoryReplay,
  moment: EpochMilliseconds,
  earlierOps: readonly Operation[],
): Operation[] {
  const { connection } = account;
  const taken = new Set(earlierOps.map(({ id }) => id));
  return [...replay.missingAtStart].flatMap(([asset, qty]) => {
    if (qty <= NEGLIGIBLE_QUANTITY) return [];
    const code = asset.api?.code ?? asset.ticker;
    const cash = asset.kind === 'cash';
    // The cost of a later opening balance isn't known.
    const cost = cash || earlierOps.length > 0 ? 0 : getOpeningCost(account, code);
    // If the price of the opening balance differed from the closing price, the difference would count as income of a
    // single day.
    const price = cash
      ? 1
      : account.getClosingPrice(code, moment) ||
        replay.firstPrices.get(asset.id) ||
        (account.isPriceLeftToDiary(code, moment) ? 0 : account.getCurrentPrice(code) || cost);
    const id = createOpeningId(connection, code, taken);
    const worth = { price, ...(cost > 0 && { cost }) };
    return setOperationTime(
      { id, type: 'deposit', asset: asset.id, qty, ...worth, cat: account.getCategory(asset), api: 'open' },
      moment,
    );
  });
}

/**
 * Returns a coin's average cost in dollars at the beginning of the history, or 0 if it isn't known. If the snapshot has
 * no such costs, returns the average cost of the current holdings, which `adjustOpeningBalanceCosts` corrects later.
 */
function getOpeningCost({ snapshot: { costs }, byCode }: LinkedAccount, code: string): number {
  return parseNonNegativeNumberOrZero(costs ? costs.get(code) : byCode.get(code)?.avg);
}

export interface AccountHistory {
  ops: Operation[];
  /** The time of the opening balances, in milliseconds. */
  from: EpochMilliseconds;
  /** The number of deposits that were added because recorded events used more units than the account had. */
  gaps: number;
}

/**
 * Merges the stored events with the new ones. Of two events with the same id the stored one is kept, unless it is a
 * deposit or withdrawal without a price.
 */
function mergeStoredEvents(
  given: readonly Operation[],
  storedEvents: readonly Operation[],
  from: EpochMilliseconds,
): Operation[] {
  const byId = new Map(given.map((op) => [op.id, op]));
  for (const op of storedEvents) {
    // A deposit or withdrawal that was stored without a price is replaced by the new one, which may have a price.
    const isUnpriced = op.api === 'move' && !op.price;
    if (op.t >= from && !(isUnpriced && byId.has(op.id))) byId.set(op.id, op);
  }
  return sortOperationsByTime([...byId.values()]);
}

/**
 * Builds the account's operations for the time span that `account.snapshot` covers. `earlierOps` are the operations
 * from before this time span; the history continues from the holdings that result from them. `storedEvents` that lie in
 * the time span are kept and merged with the new events.
 */
export function buildAccountHistory(
  account: LinkedAccount,
  earlierOps: Operation[],
  storedEvents: readonly Operation[],
  discrepancies: DiscrepancyByCorrection,
): AccountHistory {
  const { at, from = at, holdings } = account.snapshot;
  const given = createOperationsFromAccountEvents(account, (ts) => from <= ts && ts <= at, earlierOps);
  const events = storedEvents.length > 0 ? mergeStoredEvents(given, storedEvents, from) : given;
  const start = calculateLedgerStateFromOperations(account, earlierOps);
  const index = new DiaryIndex(account.doc);
  const replay = new HistoryReplay(account, index, copyLedgerState(start), discrepancies);
  for (const op of events) replay.replayOp(op);
  for (const { code } of holdings) account.ensureAsset(code);
  for (const [code, asset] of account.listCoins()) {
    const qty = account.getHeldUnits(code);
    const beyond = qty - (replay.units[asset.id] ?? 0);
    if (beyond > getQuantityRoundingTolerance(qty)) replay.addMissingAtStart(asset, beyond);
  }

  const walked = sortOperationsByTime(replay.ops);
  // The opening balances don't move to a later day, because the days before would lose their holdings.
  const earlier = account.doc.ops.flatMap(({ api, t }) => (api === 'open' && t >= from ? t : []));
  const first = Math.min(walked[0] ? walked[0].t - MINUTE : from, ...earlier);
  // The opening balances don't move to a time before a kept operation either, because a correction there would
  // overwrite their quantity.
  const opened = earlierOps.reduce((latest, { t }) => Math.max(latest, t), first);
  const opening = createOpeningOps(account, replay, opened, earlierOps);
  const settled = (ops: Operation[]): Operation[] =>
    recalculateCorrectionQuantities(account.doc, [...earlierOps, ...ops], discrepancies).slice(earlierOps.length);
  const all = settled([...opening, ...walked]);
  const gone = isWallet(account.connection) ? [] : inferUnrecordedWithdrawals(account, index, start, all, replay.units);
  const ops = settled([...opening, ...sortOperationsByTime([...all.slice(opening.length), ...gone])]);
  if (!account.snapshot.costs) adjustOpeningBalanceCosts(account, ops);
  for (const op of ops) if (op.api === 'open') op.note = getOpeningNote(account, op.cost);
  return { ops, from: opened, gaps: replay.gaps };
}

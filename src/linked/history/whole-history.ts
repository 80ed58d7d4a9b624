/**
 * Builds the whole history of an account. Operations that its events don't explain are inferred: the opening balances,
 * deposits without a record, and on exchanges also withdrawals without a record.
 */
import { copyLedgerState } from '../../diary/document/computed-diary';
import { DiaryIndex } from '../../diary/document/diary-index';
import { applyOp } from '../../diary/ledger/apply-operation';
import { computeFinalState } from '../../diary/ledger/ledger';
import type { Amounts, AccountLink, Asset, LedgerState, EpochMilliseconds, Operation } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { formatUsd } from '../../foundation/text/money';
import { isoAt } from '../../foundation/time/clock';
import { MINUTE } from '../../foundation/time/durations';
import { hasHistory } from '../link/chains';
import { getDustThreshold, EPS } from '../link/coins';
import { isWallet, linkName } from '../link/exchanges';
import { parseNonNegativeNumber } from '../link/parse-fields';
import { type Account, opId, getOpIdSuffix, stamp } from './account';
import { createEventOps, sortOpsByTime } from './events';
import { type Discrepancies, applyDiscrepancies } from './discrepancies';
import { getReconciledSince } from './earlier-readings';
import { inferWithdrawals } from './unrecorded-withdrawals';
import { adjustOpeningCosts } from './opening-costs';

/** A missing amount worth fewer dollars is treated as rounding and not as a deposit. */
const CENT = 0.01;

/** The holdings after these operations. */
export function calculateStateAfter({ doc, snapshot }: Account, ops: Operation[]): LedgerState {
  return computeFinalState(new DiaryIndex({ ...doc, ops }), isoAt(snapshot.at));
}

class Walk {
  /** The events and the deposits inferred for them. */
  readonly ops: Operation[] = [];
  /** Units that must have been in the account before the first event. */
  readonly lacks = new Map<Asset, number>();
  readonly firstPrices = new Map<string, number>();
  gaps = 0;

  constructor(
    private readonly account: Account,
    private readonly index: DiaryIndex,
    private readonly state: LedgerState,
    private readonly found: Discrepancies,
  ) {}

  get units(): Amounts {
    return this.state.q;
  }

  /** Adjusts a correction so that it results in the same difference as before. */
  private asFound(op: Operation): Operation {
    const found = this.found.get(op.id);
    return found === undefined ? op : { ...op, value: (this.units[op.asset ?? ''] ?? 0) + found };
  }

  step(given: Operation): void {
    const op = this.asFound(given);
    const { type, asset = '', price } = op;
    if ((type === 'buy' || type === 'sell') && price && !this.firstPrices.has(asset))
      this.firstPrices.set(asset, price);
    for (const { id } of applyOp(this.index, op, this.state).moves) {
      const units = this.units[id] ?? 0;
      const lacking = units < -getDustThreshold(units) && this.index.asset(id);
      if (lacking && op.t <= getReconciledSince(this.account)) this.makeGood(lacking, -units, op);
    }
    this.ops.push(op);
  }

  lack(asset: Asset, units: number): void {
    this.lacks.set(asset, (this.lacks.get(asset) ?? 0) + units);
  }

  private priceIn(op: Operation, { id, kind, api }: Asset): number {
    if (kind === 'cash') return 1;
    return (
      parseNonNegativeNumber(op.prices?.[id]) ||
      (op.asset === id && parseNonNegativeNumber(op.price)) ||
      (api ? this.account.pxOn(api.code, op.t) : 0)
    );
  }

  private makeGood(asset: Asset, qty: number, op: Operation): void {
    const { link, snapshot } = this.account;
    const price = this.priceIn(op, asset);
    const id = opId(link, 'gap', `${asset.id}-${getOpIdSuffix(link, op)}`);
    const note = T('Поступление без записи в истории {ex}: ключ не читает пополнения', { ex: linkName(link) });
    const gap = stamp(
      { id, type: 'deposit', asset: asset.id, qty, price, cat: this.account.cat(asset), api: 'gap', note },
      op.t - 1,
    );
    applyOp(this.index, gap, this.state);
    if (snapshot.movesOk !== false || (price > 0 && qty * price < CENT)) return this.lack(asset, qty);
    this.gaps++;
    this.ops.push(gap);
  }
}

/** The note explains that the price is the closing price of that day, and names the average cost. */
function openingNote({ link }: Account, cost = 0): string {
  const ex = linkName(link);
  const ofAddress = hasHistory(link.chain) ? T('Остаток до начала истории адреса') : T('Баланс адреса при подключении');
  const note = isWallet(link) ? ofAddress : T('Остаток до начала истории {ex}', { ex });
  const average = T('{a}: {b}', { a: T('средняя цена — по данным {ex}', { ex }), b: formatUsd(cost) });
  return cost > 0 ? `${note} · ${average}` : note;
}

/** Further opening balances of a coin are numbered, so that all devices create the same ids. */
function openingId(link: AccountLink, code: string, taken: ReadonlySet<string>): string {
  let id = opId(link, 'open', code);
  for (let nth = 2; taken.has(id); nth++) id = opId(link, 'open', `${code}-${nth}`);
  return id;
}

function openings(
  account: Account,
  replay: Walk,
  moment: EpochMilliseconds,
  earlierOps: readonly Operation[],
): Operation[] {
  const { link } = account;
  const taken = new Set(earlierOps.map(({ id }) => id));
  return [...replay.lacks].flatMap(([asset, qty]) => {
    if (qty <= EPS) return [];
    const code = asset.api?.code ?? asset.ticker;
    const cash = asset.kind === 'cash';
    // The cost of a later opening balance isn't known.
    const cost = cash || earlierOps.length > 0 ? 0 : costBefore(account, code);
    // With another price than the close, the difference would count as income of a single day.
    const price = cash
      ? 1
      : account.closeOn(code, moment) || replay.firstPrices.get(asset.id) || account.pxNow(code) || cost;
    const id = openingId(link, code, taken);
    const worth = { price, ...(cost > 0 && { cost }) };
    return stamp({ id, type: 'deposit', asset: asset.id, qty, ...worth, cat: account.cat(asset), api: 'open' }, moment);
  });
}

/** The average cost in dollars at the beginning of the history, or 0 if it isn't known. */
function costBefore({ snapshot: { costs }, byCode }: Account, code: string): number {
  return parseNonNegativeNumber(costs ? costs.get(code) : byCode.get(code)?.avg);
}

export interface AccountHistory {
  ops: Operation[];
  /** The time of the opening balances, in milliseconds. */
  from: EpochMilliseconds;
  /** The number of inferred deposits. */
  gaps: number;
}

/** Events that earlier readings have stored are kept as they are. */
function withTaken(
  given: readonly Operation[],
  storedEvents: readonly Operation[],
  from: EpochMilliseconds,
): Operation[] {
  const byId = new Map(given.map((op) => [op.id, op]));
  for (const op of storedEvents) {
    // Except for missing prices, which are taken from the new reading.
    const isUnpriced = op.api === 'move' && !op.price;
    if (op.t >= from && !(isUnpriced && byId.has(op.id))) byId.set(op.id, op);
  }
  return sortOpsByTime([...byId.values()]);
}

/**
 * `earlierOps` are the account's operations from before the snapshot's time span; the history continues from their
 * holdings. `storedEvents` that lie in the time span are kept and merged with the new events.
 */
export function historyOps(
  account: Account,
  earlierOps: Operation[],
  storedEvents: readonly Operation[],
  discrepancies: Discrepancies,
): AccountHistory {
  const { at, from = at, holdings } = account.snapshot;
  const given = createEventOps(account, (ts) => from <= ts && ts <= at, earlierOps);
  const events = storedEvents.length > 0 ? withTaken(given, storedEvents, from) : given;
  const start = calculateStateAfter(account, earlierOps);
  const index = new DiaryIndex(account.doc);
  const replay = new Walk(account, index, copyLedgerState(start), discrepancies);
  for (const op of events) replay.step(op);
  for (const { code } of holdings) account.asset(code);
  for (const [code, asset] of account.coins()) {
    const qty = account.held(code);
    const beyond = qty - (replay.units[asset.id] ?? 0);
    if (beyond > getDustThreshold(qty)) replay.lack(asset, beyond);
  }

  const walked = sortOpsByTime(replay.ops);
  // The opening balances don't move to a later day, because the days before would lose their holdings.
  const earlier = account.doc.ops.flatMap(({ api, t }) => (api === 'open' && t >= from ? t : []));
  const first = Math.min(walked[0] ? walked[0].t - MINUTE : from, ...earlier);
  // Nor to a time before an operation that is kept, because a correction there would overwrite the quantity.
  const opened = earlierOps.reduce((latest, { t }) => Math.max(latest, t), first);
  const opening = openings(account, replay, opened, earlierOps);
  const settled = (ops: Operation[]): Operation[] =>
    applyDiscrepancies(account.doc, [...earlierOps, ...ops], discrepancies).slice(earlierOps.length);
  const all = settled([...opening, ...walked]);
  const gone = isWallet(account.link) ? [] : inferWithdrawals(account, index, start, all, replay.units);
  const ops = settled([...opening, ...sortOpsByTime([...all.slice(opening.length), ...gone])]);
  if (!account.snapshot.costs) adjustOpeningCosts(account, ops);
  for (const op of ops) if (op.api === 'open') op.note = openingNote(account, op.cost);
  return { ops, from: opened, gaps: replay.gaps };
}

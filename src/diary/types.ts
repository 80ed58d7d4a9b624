/** The records of the diary document, as they are stored, and the figures derived from it. */
import type { Settings } from './settings';

/** "YYYY-MM-DD" of the device's calendar. */
export type Day = string;
/** Milliseconds since the epoch. */
export type Ms = number;
/** Units or dollars by asset id, category or currency code. Records of names have no prototype. */
export type Amounts = Record<string, number>;

export interface Asset {
  id: string;
  ticker: string;
  name: string;
  /** The quote symbol in its exchange's own form. */
  sym: string | null;
  cat: string;
  color: string;
  kind: 'market' | 'cash' | 'manual';
  createdAt: Ms;
  archived: boolean;
  /** "tv", an exchange id or "aggregate"; absent for the default exchange. */
  source?: string;
  tv?: string;
  cur?: string;
  tvType?: string;
  logo?: string;
  ex?: string;
  /** The user's own average price. */
  entry?: { avg: number; d: Day; t: Ms };
  logoTried?: Ms;
  apiPx?: { p: number; ts: Ms };
  api?: { ex: string; code: string };
}

export interface Category {
  name: string;
  /** Target share of the whole portfolio, 0 to 1. */
  plan: number;
  color: string;
  fund?: boolean;
  manual?: boolean;
  diffSource?: 'fund' | 'income' | 'ext';
}

/** A deleted category, with the part that it played until then: operations up to that moment are replayed as they were. */
export interface FormerCategory {
  name: string;
  d: Day;
  t: Ms;
  fund?: true;
  /** Takes what still lies in it at that moment, when its past is changed afterwards. */
  heir: string;
  /** Those whose own category it was. */
  assets: string[];
  /** All categories that were valued by hand until then. */
  manual: string[];
}

/** Which category owns how many units of each asset. */
export type Allocation = Record<string, { a: Amounts }>;

export interface Baseline {
  d: Day;
  q: Amounts;
  alloc: Allocation;
  flow: number;
  /** Of a sum: a member's reports have no quantities, so these holdings lack what it held. */
  gap?: true;
}

export type OpType =
  | 'buy'
  | 'sell'
  | 'deposit'
  | 'withdraw'
  | 'transfer'
  | 'realloc'
  | 'income'
  | 'loss'
  | 'valuation'
  | 'compose'
  | 'adjust'
  | 'note';

export interface Op {
  id: string;
  d: Day;
  /** Orders the operations of one day. */
  t: Ms;
  time?: string;
  type: OpType;
  note?: string;
  ex?: string | null;
  imported?: true;
  auto?: true;
  /** Only on generated records, which are never stored. */
  gen?: true;
  /** Dollar prices fixed when the operation was saved. */
  prices?: Amounts;
  pf?: string;
  /** It came from an account, as a "trade", "move", "fee" or "adjust", or was made up: "open", "gap", "gapout". */
  api?: string;
  /** The reading of the whole history that made it up, or kept it. */
  run?: Ms;
  /** In a sum of portfolios: what it did in its own one, where it isn't replayed over the others' holdings. */
  did?: OpResult;

  asset?: string;
  qty?: number;
  price?: number;
  fee?: number;
  feeIn?: 'asset' | 'quote';
  /** The asset paid with, or "ext": money from outside. */
  fund?: string;
  fundPrice?: number;
  cat?: string;
  payCat?: string;
  cur?: string;
  rub?: number;
  rubRate?: number;
  rubFee?: number;
  toAsset?: string;
  toQty?: number;
  fromCat?: string;
  toCat?: string;
  /** A generated reallocation of all that a deleted category has left. */
  rest?: true;
  value?: number;
  stable?: string;
  stablePrice?: number;
  income?: boolean;
  parts?: Amounts;
  keepValue?: boolean;
  source?: 'fund' | 'income' | 'ext';
  m180?: string;
  asFlow?: boolean;
  stake?: string;
}

/** An operation on its way in: `addOp` gives it what is missing. */
export type NewOp = Omit<Op, 'id' | 't'> & Partial<Pick<Op, 'id' | 't'>>;

export interface Ohlc {
  o: number;
  h: number;
  l: number;
  c: number;
}

export interface DayRecord {
  d: Day;
  /** "excel" or missing: a day of an imported report; anything else was closed by the app. */
  src?: string;
  assets?: Record<string, { p: number | null; q?: number }>;
  fx?: number | null;
  fxBuy?: number | null;
  btcPx?: number | null;
  fxs?: Amounts;
  fxb?: Amounts;
  ohlc?: Ohlc;
  /** Assets whose last price wasn't known for certain when the day was closed: their closes may have to be corrected. */
  awaits?: string[];
  usd?: number;
  pnl?: number | null;
  rub?: number | null;
  btc?: number | null;
  cats?: Amounts;
  m?: 1;
}

export interface LiveRecord {
  d: Day;
  /** Of the portfolio's value; missing until every held asset has a price. */
  ohlc?: Ohlc;
  prices: Amounts;
  /** The last prices of earlier days that aren't closed yet. */
  ended?: Record<Day, Amounts>;
  ts: Ms;
  fx: number | null;
  btcPx: number | null;
  fxs: Amounts | null;
}

export interface StakeVersion {
  d: Day;
  qty: number | null;
  payout: string | null;
  every: number | null;
  compound: boolean | null;
  term: number | null;
  autoRenew: boolean | null;
}

export interface StakeChange {
  t: Ms;
  d: Day;
  ch: [key: string, from: unknown, to: unknown][];
  fix?: true;
  auto?: true;
}

export interface Stake {
  id: string;
  asset: string;
  qty: number;
  /** Yearly rate in per cent. */
  apr: number;
  /** Days; 0 = flexible. */
  term: number;
  start: Day;
  payout: string;
  every?: number;
  compound?: boolean;
  autoRenew?: boolean;
  ended?: Day | null;
  endedAt?: Ms;
  createdAt?: Ms;
  endSeenAt?: Ms;
  note?: string;
  ex?: string | null;
  src?: { ex: string; id: string; flex: boolean; days: number; cur: string; at: Ms; checked?: Ms } | null;
  rates?: { d: Day; apr: number }[];
  vers?: StakeVersion[];
  log?: StakeChange[];
  /** Only in a sum: by day, the category that took a reward and has been deleted since. */
  paidInto?: Record<Day, string>;
}

/** What a stake pays up to a day, made from its terms whenever it is asked. */
export interface StakePlan {
  /** `n` runs on over terms and versions; `part` is the share of a period that an end cut short. */
  pays: { d: Day; q: number; n: number; part?: number }[];
  earned: number;
  /** What is at work: the deposit and what was compounded. */
  principal: number;
  status: 'future' | 'active' | 'locked' | 'ended';
  lockEnd: Day | null;
  termEnd: Day | null;
  next: { d: Day; q: number } | null;
  cycles: number;
}

export interface OfficialRate {
  value: number;
  date?: string;
  ts?: Ms;
  src?: string;
}
export interface BankSide {
  rate: number;
  exch?: string;
  reviews?: number;
}
export interface BankRate {
  /** When the exchangers offered it. */
  ts?: Ms | null;
  /** When the app fetched it. */
  at?: Ms;
  t?: Ms;
  buy?: BankSide | null;
  sell?: BankSide | null;
  bank?: number | { id: number; name?: string } | null;
  /** The exchangers' pages of the pair. */
  links?: { buy?: string; sell?: string } | null;
  minReviews?: number | null;
  give?: unknown;
  /** The server is still asking. */
  pending?: boolean;
  error?: string | null;
}
export interface FiatConfig {
  src?: 'cbr' | 'bestchange' | 'manual';
  bank?: number | null;
  bankName?: string | null;
  manual?: number | null;
}

export interface InflowEdits {
  items: Amounts;
  extra: { id: string; d: Day; v: number; note: string; t: Ms }[];
}

/** What an account held, by code, at a day's last sync. */
export type DayMark = [at: Ms, held: Record<string, unknown>];

/** Ties a portfolio to an exchange account or a wallet address. The key itself stays in each device's vault. */
export interface ApiLink {
  ex: string;
  /** Finds the key in the vault; of a wallet, its short address. */
  hint?: string;
  /** The key's public facts, and the account's user id. */
  pub?: unknown;
  acct?: string;
  chain?: string;
  addr?: string;
  created?: Ms;
  /** The last reading of the whole history: when, the moment of its opening balance, its version, the deposits it made up. */
  since?: Ms;
  from?: Ms;
  hist?: number;
  gaps?: number;
  /** The last snapshot that was applied, the last sync that succeeded, and how many did. */
  last?: Ms;
  lastOk?: Ms;
  n?: number;
  /** Empty after a success, "nokey", or the failure's message. */
  err?: string;
  errAt?: Ms;
  marks?: DayMark[];
  /** Binance: the last trade taken of each pair, the symbols that it doesn't know, the units of the last reading. */
  cur?: Amounts;
  bad?: string[];
  bal?: Amounts;
  /** Binance: deposits and withdrawals since this moment are still to be read. */
  unread?: Ms;
  /** A wallet: the address's count of transactions, and the last amounts of each network. */
  wtx?: number;
  wb?: Record<string, unknown>;
}

/** One portfolio: the whole record, one JSON object. */
export interface Diary {
  schema: number;
  createdAt: Ms;
  updatedAt: Ms;
  settings: Settings;
  assets: Asset[];
  categories: Category[];
  subPlans: Record<string, Amounts>;
  days: DayRecord[];
  baseline: Baseline | null;
  ops: Op[];
  live: LiveRecord | null;
  importInfo: { at: Ms; files: string[]; from: Day | null; to: Day | null; days: number } | null;
  alerts: unknown[];
  alertLog: unknown[];
  stakes: Stake[];
  catAlias: Record<string, string>;
  /** In the order in which they went. */
  formerCats?: FormerCategory[];
  lastBackup: Ms | null;
  pfId?: string;
  needsReimport?: true;
  inflowEdits?: InflowEdits;
  api?: ApiLink;
  apiWas?: Record<string, unknown>;
  sum?: SumInfo;
}

/** A portfolio that adds others up: which, and how that went the last time. */
export interface SumInfo {
  members: string[];
  created: Ms;
  built?: Ms;
  /** Members that couldn't be used. */
  missing?: string[];
  info?: MemberInfo[];
}

export interface MemberInfo {
  id: string;
  name: string;
  kind: 'api' | 'hand';
  ex?: string;
  chain?: string;
  lastOk?: Ms;
  /** Its stored operations. */
  n: number;
  /** It has reports. */
  base: boolean;
  d?: Ms;
}

/** Holdings at one point of the replay. For every asset, `q` is the sum of its units over `alloc`. */
export interface LedgerState {
  q: Amounts;
  alloc: Allocation;
}

/**
 * Units of one asset that an operation moved: into the portfolio (`to` alone), out of it (`from` alone)
 * or from one category to another.
 */
export interface Move {
  id: string;
  units: number;
  from: string | null;
  to: string | null;
}

/** What an operation did to the holdings, and the dollars that it brought in (below zero: took out). */
export interface OpResult {
  flow: number;
  moves: Move[];
}

/** An operation of the walk and what it did. */
export interface LedgerEntry extends OpResult {
  op: Op;
}

/** A day with operations. The holdings at its end are `stateAt(walk, d)`. */
export interface LedgerStep {
  d: Day;
  flow: number;
  entries: LedgerEntry[];
}

export interface LedgerWalk {
  base: LedgerState;
  steps: LedgerStep[];
  final: LedgerState;
  /** States on the way, made when one is asked for: any other is replayed from the nearest. */
  marks: LedgerState[];
  /** The latest day whose price an operation took from the closed days. */
  pricedTo: Day;
}

export interface ViewAsset {
  q: number;
  p: number;
  v: number;
}

/** A day in a currency of its own, not the dollar day converted. */
export interface CurrencyStep {
  pnl: number | null;
  ret: number;
}

/** What the engine derives for a day; never stored. */
export interface DayView {
  d: Day;
  src: string;
  fx: number | null;
  fxBuy: number | null;
  btcPx: number | null;
  fxs: Amounts | null;
  fxb?: Amounts;
  /** A rate of `fxs` was copied from a later day; `fxGuessed` tells whose. */
  fxGuess?: true;
  fxGuessed?: string[];
  ohlc: Ohlc | null;
  usd: number;
  rub: number | null;
  btc: number | null;
  cats: Amounts | null;
  a?: Record<string, ViewAsset>;
  assetSum?: number;
  flow: number;
  /** Dollars at work on a day when most of the money brought in left again; `flow` doesn't tell then. */
  passed?: number;
  pnl: number | null;
  gap?: number;
  ret: number;
  prevUsd: number | null;
  cur: Record<string, CurrencyStep>;
  live?: true;
}

export interface LiveAsset extends ViewAsset {
  prevP: number | null;
  live: boolean;
  ch24?: number | null;
}

/** Today, computed on every tick from the final holdings and the live prices. */
export interface LiveView extends DayView {
  src: 'live';
  live: true;
  a: Record<string, LiveAsset>;
  assetSum: number;
  cats: Amounts;
  inflow: number;
  ohlc: Ohlc;
}

/** An entry of the shell's price table, by asset id; "__BTC" is the reference bitcoin quote. */
export interface PriceEntry {
  p: number;
  ch24?: number | null;
  ts?: Ms;
  src?: string;
  /** In the instrument's own currency, `cur`. */
  native?: number;
  cur?: string;
  /** The exchanges that made an average. */
  venues?: readonly string[];
  /** It hasn't come for hours: the asset is still valued with it, but it is no live price. */
  late?: true;
}
export type PriceTable = Record<string, PriceEntry | undefined>;

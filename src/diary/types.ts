/** The records of the diary document, as they are stored, and the figures derived from it. */
import type { Settings } from './settings';

/** "YYYY-MM-DD" of the device's calendar. */
export type Day = string;
/** Milliseconds since the epoch. */
export type EpochMilliseconds = number;
/** Units or dollars by asset id, category or currency code. Records of names have no prototype. */
export type Amounts = Record<string, number>;

export interface Asset {
  id: string;
  ticker: string;
  name: string;
  /** The quote symbol in its exchange's own form. */
  sym: string | null;
  /** The category that it belongs to by itself. */
  cat: string;
  color: string;
  /** Priced by quotes, or always worth a dollar. "manual" stands in old documents only. */
  kind: 'market' | 'cash' | 'manual';
  createdAt: EpochMilliseconds;
  /** Hidden from the lists to choose from; its history stays. */
  archived: boolean;
  /** "tv", an exchange id or "aggregate"; absent for the default exchange. */
  source?: string;
  /** Priced by TradingView: "EXCHANGE:SYMBOL", the currency of the quote and the kind of instrument. */
  tv?: string;
  cur?: string;
  tvType?: string;
  logo?: string;
  /** The exchange that it was bought on. */
  ex?: string;
  /** The user's own average price, in dollars for a unit, and when it was set. */
  entry?: { avg: number; d: Day; t: EpochMilliseconds };
  /** When a logo was last looked for. */
  logoTried?: EpochMilliseconds;
  /** Dollars for a unit, as the account that holds it last said. */
  apiPx?: { p: number; ts: EpochMilliseconds };
  /** The account that brought it, and its code there. */
  api?: { ex: string; code: string };
}

export interface Category {
  name: string;
  /** Target share of the whole portfolio, 0 to 1. */
  plan: number;
  color: string;
  /** Purchases are paid from it when their own category lacks the money. */
  fund?: boolean;
  /** A sub-account whose worth is told by hand. */
  manual?: boolean;
  /** Who usually gives the difference when its composition changes: the fund, its own result, or the outside. */
  diffSource?: 'fund' | 'income' | 'ext';
}

/** A deleted category, with the part that it played until then: operations up to that moment are replayed as they were. */
export interface DeletedCategory {
  name: string;
  d: Day;
  t: EpochMilliseconds;
  fund?: true;
  /** Takes what still lies in it at that moment, when its past is changed afterwards. */
  heir: string;
  /** Those whose own category it was. */
  assets: string[];
  /** All categories that were valued by hand until then. */
  manual: string[];
}

/** Which category owns how many units (`a`) of each asset. */
export type Allocation = Record<string, { a: Amounts }>;

/** The last imported report that tells quantities: the ledger begins with what was held at its end. */
export interface Baseline {
  d: Day;
  /** Units by asset. */
  q: Amounts;
  alloc: Allocation;
  /** Dollars by which the holdings are worth more than the report's own total: they count as brought in the day after. */
  flow: number;
  /** Of a sum: a member's reports have no quantities, so these holdings lack what it held. */
  gap?: true;
}

export type OperationType =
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

/**
 * An operation as it is stored; backups, other devices and older files know it by these names. Which fields a type
 * has is told by `ledger/apply-operation.ts`. Prices are dollars for a unit, "units" are those of `asset`.
 */
export interface Operation {
  id: string;
  d: Day;
  /** Orders the operations of one day. */
  t: EpochMilliseconds;
  /** "HH:MM", as it was typed. */
  time?: string;
  type: OperationType;
  note?: string;
  /** The exchange that it happened on. */
  ex?: string | null;
  /** A note of an imported report. */
  imported?: true;
  /** Made by the app, not typed. */
  auto?: true;
  /** Only on generated records, which are never stored. */
  gen?: true;
  /** Dollar prices fixed when the operation was saved. */
  prices?: Amounts;
  /** In a sum of portfolios: the one that it belongs to. */
  pf?: string;
  /** It came from an account, as a "trade", "move", "fee" or "adjust", or was made up: "open", "gap", "gapout". */
  api?: string;
  /** The reading of the whole history that made it up, or kept it. */
  run?: EpochMilliseconds;
  /** In a sum of portfolios: what it did in its own one, where it isn't replayed over the others' holdings. */
  did?: OperationMoves;

  asset?: string;
  /** Units bought, sold, brought in, taken out, given or moved. */
  qty?: number;
  /** Dollars for a unit. */
  price?: number;
  /** The price that the app has found where nobody typed one: it belongs to the day. Where `price` is another, somebody typed that since. */
  found?: number;
  /** Dollars that a unit had cost before it came in, where `price` is what it was worth then. */
  cost?: number;
  /** In dollars, or in units when `feeIn` says "asset". */
  fee?: number;
  feeIn?: 'asset' | 'quote';
  /** The asset paid with, or "ext": money from outside. */
  fund?: string;
  /** Dollars for a unit of `fund`; missing for what is worth a dollar. */
  fundPrice?: number;
  /** The category whose units change; missing when nobody named one. */
  cat?: string;
  /** The category that pays for a purchase or takes the money of a sale, when it is another one. */
  payCat?: string;
  /** A deposit paid in a country's money: its code. The three below are named after the first such currency, but hold any. */
  cur?: string;
  /** All that was paid, the fee included, in `cur`. */
  rub?: number;
  /** Units of `cur` for one unit of the asset. */
  rubRate?: number;
  /** In `cur`. */
  rubFee?: number;
  /** A conversion: what was received, and how many units of it; as many as were given when missing. */
  toAsset?: string;
  toQty?: number;
  /** A reallocation: between which categories. `toCat` is also where an account's conversion puts what was received. */
  fromCat?: string;
  toCat?: string;
  /** A generated reallocation of all that a deleted category has left. */
  rest?: true;
  /** Dollars moved by a reallocation, or that a valued category is worth now; units that a correction found. */
  value?: number;
  /** A valuation: the stablecoin that takes the difference, and its price. */
  stable?: string;
  stablePrice?: number;
  /** A valuation: the difference is the category's own result, else the fund gives it. */
  income?: boolean;
  /** A composition: the units of everything that the category holds from then on. */
  parts?: Amounts;
  /** A composition: the category stays worth what it was, and USDT takes the difference. */
  keepValue?: boolean;
  /** A composition: who gives the difference. Missing: the fund. */
  source?: 'fund' | 'income' | 'ext';
  /** The `source` that a composition had before a migration changed it. */
  m180?: string;
  /** A correction: the difference is money brought in or taken out, else a result. */
  asFlow?: boolean;
  /** A correction after a split: what each unit has become, in every category. `value` is only what that came to when it was made. */
  times?: number;
  /** The stake that paid this reward. */
  stake?: string;
}

/** An operation on its way in: `addOp` gives it what is missing. */
export type NewOperation = Omit<Operation, 'id' | 't'> & Partial<Pick<Operation, 'id' | 't'>>;

export interface Ohlc {
  o: number;
  h: number;
  l: number;
  c: number;
}

/**
 * Dollars for a unit of each asset on a day; a report adds the units held. `at`: of a price that isn't the market's close, the moment
 * of which it is.
 */
export type StoredPrices = Record<string, Readonly<{ p: number | null; q?: number; at?: EpochMilliseconds }>>;

/**
 * A closed day as it is stored: its closes and rates. Only an imported report has totals of its own. It is never
 * changed in place: a changed day is a new record (`updateDayRecords`), and by that the storage sees what to write.
 */
export interface DayRecord {
  readonly d: Day;
  /** "excel" or missing: a day of an imported report; anything else was closed by the app. */
  readonly src?: string;
  readonly assets?: Readonly<StoredPrices>;
  /** Roubles for one dollar, as the portfolio counts. */
  readonly fx?: number | null;
  /** Roubles that exchangers took for one dollar. */
  readonly fxBuy?: number | null;
  /** Dollars for one bitcoin. */
  readonly btcPx?: number | null;
  /** Units for one dollar of the other currencies, by code: as the portfolio counts, and as exchangers took. */
  readonly fxs?: Readonly<Amounts>;
  readonly fxb?: Readonly<Amounts>;
  /**
   * Of rates that were reckoned by the exchangers' word of another day: how many days lie between, by currency. Less than
   * one says that the rate was asked for before its day was over everywhere.
   */
  readonly fxAway?: Readonly<Amounts>;
  /** Of the portfolio's value, in dollars. */
  readonly ohlc?: Readonly<Ohlc>;
  /**
   * Assets whose last price wasn't known for certain when the day was closed: their closes may have to be corrected. "__BTC" among them
   * stands for `btcPx`.
   */
  readonly awaits?: readonly string[];
  /** The version of the rules by which the app closed the day, or has looked it through since. */
  readonly rules?: number;
  /** A report's totals: its worth and the day's income in dollars, its worth in roubles and in bitcoin, the categories in dollars. */
  readonly usd?: number;
  readonly pnl?: number | null;
  readonly rub?: number | null;
  readonly btc?: number | null;
  readonly cats?: Readonly<Amounts>;
  /** Made by a sum of portfolios from those of its members: it is made anew each time. */
  readonly m?: 1;
}

/** Units that exchangers asked for a dollar, and those that they took for one. */
export interface ExchangerQuote {
  rate: number;
  buy?: number;
  /** What the market paid at that moment; or which moment it was, where nobody told that. */
  market?: number;
  at?: EpochMilliseconds;
  /** All of it has gone on with the market to the midnight at which the day ended (`app/rates/exchanger-quotes.ts`). */
  over?: true;
}

/** By day and currency. */
export type ExchangerQuotesByDay = Record<Day, Record<string, ExchangerQuote>>;

export interface LiveRecord {
  d: Day;
  /** Of the portfolio's value; missing until every held asset has a price. */
  ohlc?: Ohlc;
  /** Dollars for a unit, by asset: the last that were heard on the day. */
  prices: Amounts;
  /** The last prices of earlier days that aren't closed yet. */
  ended?: Record<Day, Amounts>;
  /** When each of these prices was heard, by day and asset. */
  heardAt?: Record<Day, Amounts>;
  /** Written by earlier versions: what is in `heard` of the settings now. */
  offered?: Record<Day, { sell: Amounts; buy: Amounts }>;
  ts: EpochMilliseconds;
  /** The rates of that moment, as a closed day has them. */
  fx: number | null;
  btcPx: number | null;
  fxs: Amounts | null;
}

/** The terms of a stake from a day on; fields as in `Stake`, null where it had none. */
export interface StakeVersion {
  d: Day;
  qty: number | null;
  payout: string | null;
  every: number | null;
  compound: boolean | null;
  term: number | null;
  autoRenew: boolean | null;
}

/** A change of a stake's terms, for its journal. */
export interface StakeChange {
  t: EpochMilliseconds;
  d: Day;
  /** What changed, from what to what. */
  ch: [key: string, from: unknown, to: unknown][];
  /** It holds from the start: the entry had been wrong. */
  fix?: true;
  /** The exchange changed its rate. */
  auto?: true;
}

export interface Stake {
  id: string;
  asset: string;
  /** Units put in. */
  qty: number;
  /** Yearly rate in per cent. */
  apr: number;
  /** Days; 0 = flexible. */
  term: number;
  start: Day;
  /** A key of `STAKE_PAYOUTS`: how often it pays. */
  payout: string;
  /** Days between payouts, for a period of its own. */
  every?: number;
  /** Rewards join what is at work. */
  compound?: boolean;
  /** A term begins anew on the day on which it ends. */
  autoRenew?: boolean;
  /** The day on which it was closed early, and the moment at which somebody did so. */
  ended?: Day | null;
  endedAt?: EpochMilliseconds;
  createdAt?: EpochMilliseconds;
  /** When an end without a moment of its own was first seen. */
  endSeenAt?: EpochMilliseconds;
  note?: string;
  /** The exchange that it lies on. */
  ex?: string | null;
  /** The exchange's product whose rate it follows: chosen at `at`, asked about at `checked`. */
  src?: {
    ex: string;
    id: string;
    flex: boolean;
    days: number;
    cur: string;
    at: EpochMilliseconds;
    checked?: EpochMilliseconds;
  } | null;
  /** Each rate holds from its day on; `apr` is the last. */
  rates?: { d: Day; apr: number }[];
  /** Each version of the terms holds from its day on, the first from the start. */
  vers?: StakeVersion[];
  log?: StakeChange[];
  /** Only in a sum: the portfolio that it is of. */
  pf?: string;
  /** Only in a sum: the category that takes its rewards, where the sum has the asset in another one. */
  cat?: string;
  /** Only in a sum: by day, the category that took a reward and has been deleted since. */
  paidInto?: Record<Day, string>;
}

/** What a stake pays up to a day, made from its terms whenever it is asked. */
export interface StakePlan {
  /** `q` units of reward; `n` runs on over terms and versions; `part` is the share of a period that an end cut short. */
  pays: { d: Day; q: number; n: number; part?: number }[];
  /** Units of reward so far. */
  earned: number;
  /** What is at work: the deposit and what was compounded. */
  principal: number;
  status: 'future' | 'active' | 'locked' | 'ended';
  lockEnd: Day | null;
  termEnd: Day | null;
  next: { d: Day; q: number } | null;
  /** Terms so far, the running one included. */
  cycles: number;
}

/** A central bank's rate. */
export interface OfficialRate {
  /** Units of the currency for one dollar. */
  value: number;
  /** As far beside it as the exchangers stood last: it counts for them while they are silent. */
  beside?: number;
  date?: string;
  ts?: EpochMilliseconds;
  src?: string;
}
/** The best offer of one side. */
export interface BankOffer {
  /** Units of the currency for one dollar. */
  rate: number;
  exch?: string;
  reviews?: number;
}
/** What exchangers offer who work with a bank's cards. */
export interface BankRate {
  /** When the exchangers offered it. */
  ts?: EpochMilliseconds | null;
  /** When the app fetched it, and which day it was for the device, which may have travelled since. */
  at?: EpochMilliseconds;
  day?: Day;
  t?: EpochMilliseconds;
  /** Who buys dollars pays `buy`, who sells them gets `sell`: that is the rate which counts. */
  buy?: BankOffer | null;
  sell?: BankOffer | null;
  bank?: number | { id: number; name?: string } | null;
  /** What the market paid when the app fetched it. */
  market?: number;
  /** The exchangers' pages of the pair. */
  links?: { buy?: string; sell?: string } | null;
  minReviews?: number | null;
  give?: unknown;
  /** The server is still asking. */
  pending?: boolean;
  error?: string | null;
}
/** Who tells the rate of a country's currency. */
export interface FiatConfig {
  src?: 'cbr' | 'bestchange' | 'manual';
  bank?: number | null;
  bankName?: string | null;
  /** The own rate: units for one dollar. */
  manual?: number | null;
}

/** Corrections of the inflow made by hand, in dollars. */
export interface InflowEdits {
  /** What an entry of `flowItems` counts for instead, by its key. */
  items: Amounts;
  extra: { id: string; d: Day; v: number; note: string; t: EpochMilliseconds }[];
}

/** What an account held, by code, at a day's last sync. */
export type SyncedHoldings = [at: EpochMilliseconds, held: Record<string, unknown>];

/** Ties a portfolio to an exchange account or a wallet address. The key itself stays in each device's vault. */
export interface AccountLink {
  ex: string;
  /** Finds the key in the vault; of a wallet, its short address. */
  hint?: string;
  /** The key's public facts, and the account's user id. */
  pub?: unknown;
  acct?: string;
  chain?: string;
  addr?: string;
  created?: EpochMilliseconds;
  /** The last reading of the whole history: when, the moment of its opening balance, its version, the deposits it made up. */
  since?: EpochMilliseconds;
  from?: EpochMilliseconds;
  hist?: number;
  gaps?: number;
  /** The last snapshot that was applied, the last sync that succeeded, and how many did. */
  last?: EpochMilliseconds;
  lastOk?: EpochMilliseconds;
  n?: number;
  /** Empty after a success, "nokey", or the failure's message. */
  err?: string;
  errAt?: EpochMilliseconds;
  marks?: SyncedHoldings[];
  /** Binance: the last trade taken of each pair, the symbols that it doesn't know, the units of the last reading. */
  cur?: Amounts;
  bad?: string[];
  bal?: Amounts;
  /** Binance: deposits and withdrawals since this moment are still to be read. */
  unread?: EpochMilliseconds;
  /** A wallet: the address's count of transactions, and the last amounts of each network. */
  wtx?: number;
  wb?: Record<string, unknown>;
}

/** One portfolio: the whole record, one JSON object. */
export interface Diary {
  schema: number;
  createdAt: EpochMilliseconds;
  updatedAt: EpochMilliseconds;
  settings: Settings;
  assets: Asset[];
  categories: Category[];
  subPlans: Record<string, Amounts>;
  days: DayRecord[];
  baseline: Baseline | null;
  ops: Operation[];
  live: LiveRecord | null;
  importInfo: { at: EpochMilliseconds; files: string[]; from: Day | null; to: Day | null; days: number } | null;
  alerts: unknown[];
  alertLog: unknown[];
  stakes: Stake[];
  catAlias: Record<string, string>;
  /** In the order in which they went. */
  formerCats?: DeletedCategory[];
  lastBackup: EpochMilliseconds | null;
  pfId?: string;
  needsReimport?: true;
  inflowEdits?: InflowEdits;
  api?: AccountLink;
  apiWas?: Record<string, unknown>;
  sum?: CombinedPortfolioInfo;
}

/** A portfolio that adds others up: which, and how that went the last time. */
export interface CombinedPortfolioInfo {
  members: string[];
  created: EpochMilliseconds;
  built?: EpochMilliseconds;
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
  lastOk?: EpochMilliseconds;
  /** Its stored operations. */
  n: number;
  /** It has reports. */
  base: boolean;
  d?: EpochMilliseconds;
}

/** Holdings at one point of the replay. For every asset, `q` (its units) is the sum over `alloc`. */
export interface LedgerState {
  q: Amounts;
  alloc: Allocation;
}

/**
 * Units of one asset that an operation moved: into the portfolio (`to` alone), out of it (`from` alone)
 * or from one category to another.
 */
export interface HoldingMove {
  id: string;
  units: number;
  from: string | null;
  to: string | null;
}

/** What an operation did to the holdings, and the dollars that it brought in (below zero: took out). */
export interface OperationMoves {
  flow: number;
  moves: HoldingMove[];
}

/** An operation of the walk and what it did. */
export interface LedgerEntry extends OperationMoves {
  op: Operation;
}

/** A day with operations. The holdings at its end are `stateAt(walk, d)`. */
export interface LedgerDay {
  d: Day;
  flow: number;
  entries: LedgerEntry[];
}

/** What a walk was made of: the next one finds out by it how much still holds. */
export interface ReplayInputs {
  /** In their order, with those that are generated, and the day of each as it was then. */
  ops: readonly Operation[];
  dates: readonly Day[];
  generated: { said: string; ops: readonly Operation[] };
  /** The very list of the index that the prices were asked of. */
  days: readonly DayRecord[];
  /** What of each asset the ledger goes by. */
  assets: readonly string[];
  /** Ids of assets that were looked for in vain. */
  unknown: Set<string>;
  /** All else. */
  ground: string;
}

export interface LedgerReplay {
  source: ReplayInputs;
  base: LedgerState;
  steps: LedgerDay[];
  final: LedgerState;
  /** States on the way: any other is replayed from the nearest. */
  marks: LedgerState[];
  /** The one that was asked for last. */
  lastRequested: { steps: number; state: LedgerState } | null;
  /** What operations took the latest known price of: with the next close they count anew. */
  open: ReadonlySet<string>;
  /** The first day of an operation on something that no day knows a price of. */
  firstUnpricedDay: Day;
  /** The first day that is another one than in the walk that this one goes on from. */
  since: Day;
}

export interface ValuedHolding {
  /** Units. */
  q: number;
  /** Dollars for a unit. */
  p: number;
  /** Dollars: what they are worth. */
  v: number;
}

/** A day in a currency of its own, not the dollar day converted. */
export interface CurrencyDayResult {
  /** In the currency's units. */
  pnl: number | null;
  /** A fraction. */
  ret: number;
}

/** What the engine derives for a day; never stored. Its rates are called as in `DayRecord`, whose days it stands for. */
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
  /** What the portfolio was worth at its end, in dollars, roubles and bitcoin. */
  usd: number;
  rub: number | null;
  btc: number | null;
  /** Dollars by category. */
  cats: Amounts | null;
  a?: Record<string, ValuedHolding>;
  /** Dollars: the sum over `a`. */
  assetSum?: number;
  /** Dollars brought in; below zero when more was taken out. */
  flow: number;
  /**
   * Money that came or left as such, by currency: by so many units it is more than those dollars are at the day's rate. Who brings
   * in a tenge before its rate changes hasn't earned the change, counted in tenge.
   */
  flowOwn?: Amounts;
  /** Dollars at work on a day when most of the money brought in left again; `flow` doesn't tell then. */
  passed?: number;
  /** Dollars: the day's income. */
  pnl: number | null;
  /** Days since the report before it, when that is so long ago that the history only continues. */
  gap?: number;
  /** The day's return, a fraction. */
  ret: number;
  /** What the day before was worth. */
  prevUsd: number | null;
  /** Income and return by currency. */
  cur: Record<string, CurrencyDayResult>;
  live?: true;
}

export interface LiveHolding extends ValuedHolding {
  /** Its price at the last close. */
  prevP: number | null;
  /** The price came from the market just now. */
  live: boolean;
  /** The change within 24 hours, a fraction. */
  ch24?: number | null;
}

/** Today, computed on every tick from the final holdings and the live prices. */
export interface LiveView extends DayView {
  src: 'live';
  live: true;
  a: Record<string, LiveHolding>;
  /** Dollars for a unit of what one category holds and another owes, so that nothing of it is in `a`. */
  between?: Amounts;
  assetSum: number;
  cats: Amounts;
  /** Dollars brought in since the last close; `flow` is 0 where the history begins or begins anew. */
  inflow: number;
  ohlc: Ohlc;
}

/** An entry of the shell's price table, by asset id; "__BTC" is the reference bitcoin quote. */
export interface PriceEntry {
  p: number;
  ch24?: number | null;
  ts?: EpochMilliseconds;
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

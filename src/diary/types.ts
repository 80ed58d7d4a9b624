/** The types of the stored diary document, and of the figures that are computed from it. */
import type { Settings } from './settings';

/** A calendar day in the device's time zone, as "YYYY-MM-DD". */
export type Day = string;
/** Milliseconds since 1 January 1970 (UTC), as `Date.now()` returns them. */
export type EpochMilliseconds = number;
/**
 * Numbers by asset id, category name or currency code, for example units or dollars. `createAmounts` creates such a
 * record without a prototype, because a user may call a category "constructor".
 */
export type Amounts = Record<string, number>;

/** An average purchase price that the user entered in place of the calculated one. */
export interface AveragePrice {
  /** The price in dollars. */
  avg: number;
  /** The day on which it was entered. */
  d: Day;
  /** When it was entered. */
  t: EpochMilliseconds;
}

/** Anything that the portfolio can hold: a coin, a share, a metal or money. */
export interface Asset {
  id: string;
  ticker: string;
  name: string;
  /**
   * The symbol of the trading pair from which the asset gets its price. Null if the price doesn't come from a crypto
   * exchange.
   */
  sym: string | null;
  /**
   * The name of the asset's own category. Purchases, deposits and income go there if the operation names no category.
   */
  cat: string;
  color: string;
  /**
   * "market" means that the asset has quotes, "cash" that it is always worth one dollar. "manual" exists only in old
   * documents.
   */
  kind: 'market' | 'cash' | 'manual';
  createdAt: EpochMilliseconds;
  /** Whether the asset is left out of the lists from which the user chooses an asset. Its history stays. */
  archived: boolean;
  /**
   * The source of quotes: "tv" for TradingView, "aggregate" for the average of exchanges, or an exchange's id. If this
   * is missing, an asset with a `sym` gets its price from MEXC.
   */
  source?: string;
  /** Only for an asset priced by TradingView: its symbol as "EXCHANGE:SYMBOL". */
  tv?: string;
  /** Only for an asset priced by TradingView: the currency of the quote. */
  cur?: string;
  /** Only for an asset priced by TradingView: the kind of instrument. */
  tvType?: string;
  logo?: string;
  /**
   * The exchange on which the asset is assumed to be held if its operations name none. Empty in a combined portfolio if
   * there is no such exchange, for example because its members have different ones.
   */
  ex?: string;
  /** The average purchase price that the user entered. */
  entry?: AveragePrice;
  /**
   * Only in an open combined portfolio, for an asset of several members: the average prices that the user entered, each
   * with the id of the member (`pf`).
   */
  entries?: (AveragePrice & { pf: string })[];
  /** When a logo was last searched for. */
  logoTried?: EpochMilliseconds;
  /** The asset's dollar price and its time, as the linked account last reported them. */
  apiPx?: { p: number; ts: EpochMilliseconds };
  /** The exchange of the linked account in which the asset was found (`ex`), and the asset's code there. */
  api?: { ex: string; code: string };
}

/** A part of the portfolio to which assets belong, with a target share. */
export interface Category {
  name: string;
  /** Target share of the whole portfolio, 0 to 1. */
  plan: number;
  color: string;
  /** Whether this is the cash fund, which pays for purchases if their own category has too little money. */
  fund?: boolean;
  /** Whether the user enters the category's value manually, for example that of a sub-account. */
  manual?: boolean;
  /**
   * Used when the user changes the category's assets and the category's value changes with them. The difference is
   * taken from or added to the cash fund ("fund"), counts as the category's own result ("income"), or counts as money
   * from outside ("ext"). If this field is missing, `getCompositionDifferenceSource` returns the default.
   */
  diffSource?: 'fund' | 'income' | 'ext';
}

/**
 * A deleted category, with the data that is needed to replay operations from before its deletion. A category that an
 * asset had before it got another one is stored in the same way, although it still exists.
 */
export interface DeletedCategory {
  name: string;
  /** The day on which the category was deleted. */
  d: Day;
  /** When the category was deleted. */
  t: EpochMilliseconds;
  fund?: true;
  /**
   * The category that received the deleted category's holdings. If a late reward or an edited earlier operation leaves
   * units in the deleted category, they move here too. The category itself if only an asset has left it.
   */
  heir: string;
  /** The ids of the assets that belonged to the category when it was deleted. */
  assets: string[];
  /** The names of all categories that had a manually entered value when this category was deleted. */
  manual: string[];
}

/** The units of each asset (`a`) in each category. */
export type Allocation = Record<string, { a: Amounts }>;

/** The holdings on the last day for which imported reports contain quantities. The ledger starts from them. */
export interface Baseline {
  d: Day;
  /** The units held of each asset, by asset id. */
  q: Amounts;
  /** The units of each asset in each category. */
  alloc: Allocation;
  /**
   * The value of the baseline's holdings less the total that the imported report states, in dollars. This difference
   * counts as money brought in on the next day. In a combined portfolio, money that was brought into a member portfolio
   * after the last day on which the member's value is known is also included.
   */
  flow: number;
  /**
   * Set in a combined portfolio if the holdings of a member portfolio are missing here, because its imported reports
   * contain no quantities.
   */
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
 * An operation as it is stored. Its field names also appear in backups, on other devices and in older files.
 * `ledger/apply-operation.ts` shows which fields each type uses. Prices are dollars for one unit, and "units" are those
 * of `asset`.
 */
export interface Operation {
  id: string;
  d: Day;
  /** The time of the operation. It also orders the operations of one day. */
  t: EpochMilliseconds;
  /** The operation's time of day, "HH:MM". If this is missing, the time of day of `t` is shown. */
  time?: string;
  type: OperationType;
  note?: string;
  /** The exchange on which the operation took place. */
  ex?: string | null;
  /** Set on notes that come from an imported report. */
  imported?: true;
  /**
   * Set on operations that the app itself created, such as staking rewards. Operations from a linked account have `api`
   * instead.
   */
  auto?: true;
  /** Set on operations that the app generates and never stores, such as staking rewards. */
  gen?: true;
  /** Dollar prices by asset id that were fixed when the operation was saved. */
  prices?: Amounts;
  /** In a combined portfolio: the id of the member to which the operation belongs. */
  pf?: string;
  /**
   * How an operation of a linked account came about. "trade", "move" and "fee" were reported by the account. The app
   * added the others to match the account's balances: "adjust", "open", "gap" and "gapout".
   */
  api?: string;
  /**
   * The time of the account reading that created or last confirmed the operation. Only set on operations that the app
   * derived from a linked account's balances.
   */
  run?: EpochMilliseconds;
  /**
   * Only in a combined portfolio: how the operation changed the holdings of its member portfolio. The ledger repeats
   * these changes, because an operation such as "the quantity is now 3 BTC" refers to that member's holdings only.
   */
  did?: OperationMoves;

  asset?: string;
  /** The units of `asset` that the operation adds, removes, converts or moves. */
  qty?: number;
  /** Dollars for one unit of `asset`. */
  price?: number;
  /**
   * The price that the app filled in because the user entered none. As long as `price` equals it, the user hasn't
   * changed the price.
   */
  found?: number;
  /** What a unit had cost before it was deposited, in dollars. `price` is its value on the day of the deposit. */
  cost?: number;
  /** The fee in dollars, or in units if `feeIn` is "asset". */
  fee?: number;
  feeIn?: 'asset' | 'quote';
  /**
   * The asset that pays for a purchase or is received for a sale. If this is "ext" or missing, the money comes from
   * outside the portfolio or goes there.
   */
  fund?: string;
  /**
   * The dollar price of one unit of `fund`. If it is missing, a stablecoin counts as one dollar, and any other asset
   * has its price of that day.
   */
  fundPrice?: number;
  /** The category whose units change. Missing if the user chose none. */
  cat?: string;
  /** The category that pays for a purchase or receives the money of a sale, if it isn't `cat`. */
  payCat?: string;
  /**
   * For a deposit that was paid in a national currency: the currency's code. The fields `rub`, `rubRate` and `rubFee`
   * are in this currency, although they are named after the ruble.
   */
  cur?: string;
  /** For a deposit that was paid in a national currency: the total paid in this currency, including the fee. */
  rub?: number;
  /** For a deposit that was paid in a national currency: the price of one unit of the asset in this currency. */
  rubRate?: number;
  /** For a deposit that was paid in a national currency: the fee in this currency. */
  rubFee?: number;
  /** For a conversion: the asset received. */
  toAsset?: string;
  /** For a conversion: the units received. If they are missing, as many were received as given. */
  toQty?: number;
  /** For a reallocation: the category from which units move. */
  fromCat?: string;
  /**
   * For a reallocation: the category to which units move. In a conversion of a linked account, the category of the
   * received asset.
   */
  toCat?: string;
  /** Set on the generated transfer of everything that is left in a deleted category. */
  rest?: true;
  /**
   * For a reallocation without `asset`: the dollars moved. For a valuation: the category's new value in dollars. For a
   * correction: the new quantity in the category `cat`, or in the whole portfolio if `cat` is missing.
   */
  value?: number;
  /**
   * For a valuation: the stablecoin whose units are added to the category or taken out of it, so that the category
   * reaches its new value. USDT if this is missing.
   */
  stable?: string;
  /** For a valuation: the dollar price of the stablecoin in `stable`. One dollar if this is missing. */
  stablePrice?: number;
  /**
   * For a valuation: whether the change in value counts as the category's own gain or loss. If not, the cash fund pays
   * for an increase and receives a decrease. A change of the cash fund itself then counts as money brought into the
   * portfolio or taken out of it.
   */
  income?: boolean;
  /**
   * For an operation that sets the composition of a category: the units of each asset that the category held after the
   * operation was entered.
   */
  parts?: Amounts;
  /**
   * For an operation that sets the composition of a category: the new units of the assets that the user has changed.
   * All other assets keep what they have at that time, which an earlier operation may change afterwards. If this is
   * missing, the category holds exactly `parts` from then on.
   */
  changed?: Amounts;
  /**
   * For an operation that sets which assets a category holds: whether USDT is added or removed so that the category
   * keeps its value.
   */
  keepValue?: boolean;
  /**
   * For a composition that changes the category's value: whether the cash fund pays for the change ("fund", also if
   * this is missing), or the change counts as the category's gain or loss ("income"), or as money brought in or taken
   * out ("ext").
   */
  source?: 'fund' | 'income' | 'ext';
  /** The value that `source` had before a migration changed it. */
  m180?: string;
  /**
   * For a correction: whether the change in quantity counts as money brought in or taken out. Otherwise it counts as a
   * gain or a loss.
   */
  asFlow?: boolean;
  /**
   * For a correction that records a share split: the factor by which the units in every category are multiplied.
   * `value` is only the resulting quantity at the time of the entry.
   */
  times?: number;
  /** The id of the stake that paid this reward. */
  stake?: string;
}

/** An operation that isn't stored yet. `addOp` adds an id and a time if they are missing. */
export type NewOperation = Omit<Operation, 'id' | 't'> & Partial<Pick<Operation, 'id' | 't'>>;

/** The open, high, low and close of a candle. */
export interface Ohlc {
  o: number;
  h: number;
  l: number;
  c: number;
}

/**
 * The dollar price of one unit of each asset on a day (`p`). Imported reports also contain the units held (`q`). `at`
 * is the time of a price that isn't the market's close; it is missing if this time is unknown.
 */
export type StoredPrices = Record<string, Readonly<{ p: number | null; q?: number; at?: EpochMilliseconds }>>;

/**
 * A closed day as it is stored: its closing prices and exchange rates. Totals exist only on days of imported reports,
 * and on days that a combined portfolio adds up from its members.
 * A record is never changed in place, because the storage finds changed days by comparing them with the records that it
 * saved last. `updateDayRecords` replaces records.
 */
export interface DayRecord {
  readonly d: Day;
  /** "excel" or missing for a day of an imported report. Any other value means that the app closed the day. */
  readonly src?: string;
  /** The closing prices, by asset id. A price that a closed day lacks is estimated from those of other days. */
  readonly assets?: Readonly<StoredPrices>;
  /** The exchange rate at which the portfolio's value is converted to rubles: rubles for one dollar. */
  readonly fx?: number | null;
  /** Rubles that exchangers charged for one dollar. */
  readonly fxBuy?: number | null;
  /** Dollars for one bitcoin. */
  readonly btcPx?: number | null;
  /** For currencies other than the ruble, by code: units for one dollar. */
  readonly fxs?: Readonly<Amounts>;
  /** For currencies other than the ruble, by code: units that exchangers charged for one dollar. */
  readonly fxb?: Readonly<Amounts>;
  /**
   * How uncertain an exchange rate is, by currency. More reliable rates may replace such a rate.
   * Normally this is the number of days between this day and the exchanger quote from which the rate was estimated,
   * plus 1000 if a bank's rates were used for the estimate. 0.5 means that the rate is requested again later, because
   * it wasn't final yet, or because the market's rate was stored in place of a missing bank rate. 100,000 means that
   * there was no quote, or that the rate must be checked again.
   */
  readonly fxAway?: Readonly<Amounts>;
  /** The candle of the portfolio's value, in dollars. */
  readonly ohlc?: Readonly<Ohlc>;
  /**
   * The ids of the assets whose stored price is only a live price, or a closing price that may be wrong. The market's
   * closing price replaces it once it is found. "__BTC" stands for the price of bitcoin in `btcPx`.
   */
  readonly awaits?: readonly string[];
  /**
   * The version of the app's rules for finding closing prices and exchange rates. It is stored when the app closes the
   * day, and when the app marks the day's figures for a recheck because the rules have changed.
   */
  readonly rules?: number;
  /** The portfolio's value in dollars. Missing if the app closed the day. */
  readonly usd?: number;
  /**
   * The day's income in dollars, from an imported report or from the members of a combined portfolio. Missing if the
   * app itself closed the day.
   */
  readonly pnl?: number | null;
  /**
   * The portfolio's value in rubles, from an imported report or from the members of a combined portfolio. Missing if
   * the app itself closed the day.
   */
  readonly rub?: number | null;
  /**
   * The portfolio's value in bitcoin, from an imported report or from the members of a combined portfolio. Missing for
   * days that the app closed itself, because the value is then calculated.
   */
  readonly btc?: number | null;
  /**
   * The value of each category in dollars. Missing if an imported report doesn't contain it. Also missing if the app
   * itself closed the day, because the values are then calculated from the holdings and prices.
   */
  readonly cats?: Readonly<Amounts>;
  /**
   * Set on the days of a combined portfolio that come from its members. These days aren't stored. They are created
   * again whenever the combined portfolio opens.
   */
  readonly m?: 1;
}

/** The best quotes of exchangers for one currency. */
export interface ExchangerQuote {
  /** Units of the currency that exchangers pay for one dollar. */
  rate: number;
  /** Units of the currency that exchangers charge for one dollar. */
  buy?: number;
  /** The market's exchange rate when the quote was received, or at the end of the day if `over` is set. */
  market?: number;
  /** When the quote was received. Only set if the market's rate at that time is unknown. */
  at?: EpochMilliseconds;
  /** Set when the quote was adjusted to the market's rate at the end of its day (`app/rates/exchanger-quotes.ts`). */
  over?: true;
}

/** Exchanger quotes by day and currency. */
export type ExchangerQuotesByDay = Record<Day, Record<string, ExchangerQuote>>;

/** The live prices that the diary stores until their day is closed. */
export interface LiveRecord {
  d: Day;
  /**
   * The candle of the portfolio's value on the day `d`, in dollars. While the first price of a held asset is still
   * being loaded, the candle isn't updated and may be missing.
   */
  ohlc?: Ohlc;
  /**
   * The latest dollar prices of the day, by asset id. The key "__BTC" has the price of bitcoin. Keys with the code of a
   * currency, such as "__EUR", have an exchange rate instead: the units of that currency for one dollar. Prices in that
   * currency were converted to dollars at this rate.
   */
  prices: Amounts;
  /**
   * The last live prices of earlier days, by day and asset id. They are deleted once they have been applied to the
   * closed day.
   */
  ended?: Record<Day, Amounts>;
  /** When each price in `prices` and `ended` was received, by day and asset id. */
  heardAt?: Record<Day, Amounts>;
  /** Exchanger quotes as earlier versions stored them. They are now in `heard` of the settings. */
  offered?: Record<Day, { sell: Amounts; buy: Amounts }>;
  /** When this record was written. */
  ts: EpochMilliseconds;
  /** Rubles for one dollar at the time `ts`. */
  fx: number | null;
  /** Dollars for one bitcoin at the time `ts`. */
  btcPx: number | null;
  /** Units of other currencies for one dollar at the time `ts`. */
  fxs: Amounts | null;
}

/**
 * The terms of a stake that apply from day `d` on. The other fields have the same meaning as in `Stake`, and are null
 * if the stake had no such value.
 */
export interface StakeVersion {
  d: Day;
  qty: number | null;
  payout: string | null;
  every: number | null;
  compound: boolean | null;
  term: number | null;
  autoRenew: boolean | null;
}

/** A change of a stake's terms, for the stake's history. */
export interface StakeChange {
  t: EpochMilliseconds;
  d: Day;
  /** The changed fields, each with its old and new value. */
  ch: [key: string, from: unknown, to: unknown][];
  /** Set if the change corrects a wrong entry. The new terms then apply from the start of the stake. */
  fix?: true;
  /** Set if the exchange changed the yearly rate. */
  auto?: true;
}

/** Units that earn rewards, for example in staking or a savings product. */
export interface Stake {
  id: string;
  asset: string;
  /** The deposited units, without compounded rewards. */
  qty: number;
  /** Yearly rate in per cent. */
  apr: number;
  /** The term in days. 0 means that the units can be withdrawn at any time. */
  term: number;
  start: Day;
  /** How often rewards are paid: a key of `STAKE_PAYOUTS`. */
  payout: string;
  /** The days between payouts, if the user entered a custom interval. */
  every?: number;
  /** Whether rewards are compounded, so that they earn rewards as well. */
  compound?: boolean;
  /** Whether a new term starts on the day on which the previous one ends. */
  autoRenew?: boolean;
  /**
   * The day on which the user closed the stake, or on which its units were sold or withdrawn. Null or missing if
   * neither has happened.
   */
  ended?: Day | null;
  /** The time at which the user closed the stake, or at which its units were sold or withdrawn. */
  endedAt?: EpochMilliseconds;
  createdAt?: EpochMilliseconds;
  /**
   * When the app first noticed that the stake had ended. Only set for stakes of earlier versions, which stored no
   * times.
   */
  endSeenAt?: EpochMilliseconds;
  note?: string;
  /** The exchange on which the units are staked. */
  ex?: string | null;
  /**
   * The exchange's staking product from which the stake takes its yearly rate. `at` is when the product was chosen, or
   * when its rate was taken over after a renewal of the term. `checked` exists only in old documents.
   */
  src?: {
    ex: string;
    id: string;
    flex: boolean;
    days: number;
    cur: string;
    at: EpochMilliseconds;
    checked?: EpochMilliseconds;
  } | null;
  /**
   * The yearly interest rates of the stake, each valid from day `d` on. The stake's own field `apr` contains the latest
   * rate.
   */
  rates?: { d: Day; apr: number }[];
  /** The versions of the terms, each valid from its day on. The first one is valid from the start. */
  vers?: StakeVersion[];
  /** The changes of the stake's terms, oldest first. */
  log?: StakeChange[];
  /** Only in a combined portfolio: the id of the member to which the stake belongs. */
  pf?: string;
  /**
   * Only in a combined portfolio: the category that receives the staking rewards. Missing if this is the asset's own
   * category.
   */
  cat?: string;
  /**
   * Only in a combined portfolio: the staking rewards that went into a category that was deleted later. The keys are
   * the days of the rewards, the values the names of the categories.
   */
  paidInto?: Record<Day, string>;
}

/**
 * The rewards and the status of a stake up to a requested day. They are calculated from the stake's terms whenever they
 * are needed.
 */
export interface StakePlan {
  /**
   * The payouts: `q` units of reward on day `d`, numbered from 1 (`n`). `part` is only set for a payout between two
   * regular payout days, which is made when the stake or its term ends or when the user changes the terms. `part` is
   * the fraction of the payout period that had passed.
   */
  pays: { d: Day; q: number; n: number; part?: number }[];
  /** The units that the stake has paid as rewards, up to the day for which this plan was calculated. */
  earned: number;
  /** The units that earn rewards: the deposit and all compounded rewards. */
  principal: number;
  /** "locked" means that the units can't be withdrawn before the term ends. */
  status: 'future' | 'active' | 'locked' | 'ended';
  /** The day until which the units are locked. Null if they aren't locked. */
  lockEnd: Day | null;
  /** The last day of the current term. Null for a stake without a fixed term. */
  termEnd: Day | null;
  /** The next payout after the requested day. Null if there is none. */
  next: { d: Day; q: number } | null;
  /** The number of terms so far, including the current one. */
  cycles: number;
}

/** The exchange rate of a currency from a central bank, or from the market if no central bank is used. */
export interface OfficialRate {
  /** Units of the currency for one dollar. */
  value: number;
  /**
   * An estimate of the exchangers' rate, which is used while the exchangers are unreachable. It is `value` multiplied
   * by the last known ratio of the exchangers' rate to the rate of the bank or market.
   */
  beside?: number;
  date?: string;
  ts?: EpochMilliseconds;
  src?: string;
}
/** The best offer among exchangers, either to buy dollars or to sell them. */
export interface BankOffer {
  /** Units of the currency for one dollar. */
  rate: number;
  /** The name of the exchange service that makes this offer. */
  exch?: string;
  /** The exchanger's number of reviews. */
  reviews?: number;
}
/** The best offers of exchangers that swap dollars for money at a bank or in a payment system. */
export interface BankRate {
  /** When the server or the native host collected the offers. */
  ts?: EpochMilliseconds | null;
  /** When the app received these offers of exchangers. */
  at?: EpochMilliseconds;
  /**
   * The calendar day on the device when the app received these offers of exchangers. The device's time zone may have
   * changed since.
   */
  day?: Day;
  t?: EpochMilliseconds;
  /** What a user pays for one dollar. */
  buy?: BankOffer | null;
  /**
   * The best offer for a user who sells dollars, or null if there is none. If the user has chosen exchangers as the
   * source of the exchange rate, the rate of this offer is used.
   */
  sell?: BankOffer | null;
  bank?: number | { id: number; name?: string } | null;
  /** The market's exchange rate at the time when the app received the exchangers' offers. */
  market?: number;
  /** The web pages with the exchangers' offers. */
  links?: { buy?: string; sell?: string } | null;
  minReviews?: number | null;
  give?: unknown;
  /** Whether the server is still collecting the exchangers' offers. */
  pending?: boolean;
  error?: string | null;
}
/** The user's settings for the exchange rate of a national currency. */
export interface FiatConfig {
  src?: 'cbr' | 'bestchange' | 'manual';
  bank?: number | null;
  bankName?: string | null;
  /** The user's manual rate: units for one dollar. */
  manual?: number | null;
}

/** The user's corrections of the money brought in, in dollars. */
export interface InflowEdits {
  /** The corrected amounts in dollars. The keys are those of the corrected entries in `listInflowsAndOutflows`. */
  items: Amounts;
  /** Amounts that the user added to the money brought in, without an operation. `v` is in dollars. */
  extra: { id: string; d: Day; v: number; note: string; t: EpochMilliseconds }[];
}

/** The time of a day's last sync, and what the linked account held then, by the exchange's code of the asset. */
export type SyncedHoldings = [at: EpochMilliseconds, held: Record<string, unknown>];

/**
 * The connection of a portfolio to an exchange account or a wallet address. An exchange's access key isn't stored here,
 * but in the key vault of each device.
 */
export interface AccountConnection {
  /** The id of the exchange, or "wallet" for a wallet address. */
  ex: string;
  /** Identifies the access key in the vault. For a wallet, this is the shortened address. */
  hint?: string;
  /** Identifies the account's other keys, because each device may have a key of its own. */
  hints?: string[];
  /** Details of the access key that aren't secret, such as the OKX site on which it was created. */
  pub?: unknown;
  /** The user id of the linked exchange account. */
  acct?: string;
  /** Only for a wallet: its blockchain. */
  chain?: string;
  /** Only for a wallet: its address. */
  addr?: string;
  created?: EpochMilliseconds;
  /** When the account's whole history was last read. */
  since?: EpochMilliseconds;
  /** The time of the opening balance with which the account's history begins. */
  from?: EpochMilliseconds;
  /**
   * The version of the import rules with which the account's whole history was last read. If a newer version exists,
   * the whole history must be read again.
   */
  hist?: number;
  /** How many deposits the app had to add to explain the account's balance. */
  gaps?: number;
  /** The time of the last account reading that was applied to the portfolio. */
  last?: EpochMilliseconds;
  /** When the last successful sync began. */
  lastOk?: EpochMilliseconds;
  /** The number of successful syncs. */
  n?: number;
  /**
   * The error of the last sync: empty after a success, "nokey" if this device has no access key, "stopped" if the user
   * stopped the sync, otherwise a message.
   */
  err?: string;
  errAt?: EpochMilliseconds;
  /** The holdings at the last sync of each recent day. */
  marks?: SyncedHoldings[];
  /** Only for Binance: the id of the last trade that was read, by trading pair. */
  cur?: Amounts;
  /** Only for Binance: the trading pairs that Binance doesn't know. */
  bad?: string[];
  /** Only for Binance: the units of each coin at the last sync that could also read the deposits and withdrawals. */
  bal?: Amounts;
  /** Only for Binance: deposits and withdrawals since this time still have to be read. */
  unread?: EpochMilliseconds;
  /** Only for Bitcoin and Litecoin wallets: the address's number of transactions at the last sync. */
  wtx?: number;
  /** Only for wallets in EVM networks and TON: the last known balances by network. They are used if a request fails. */
  wb?: Record<string, unknown>;
}

/** The document of one portfolio, which is stored as JSON. */
export interface Diary {
  /** The version of the document's format. */
  schema: number;
  createdAt: EpochMilliseconds;
  updatedAt: EpochMilliseconds;
  settings: Settings;
  assets: Asset[];
  categories: Category[];
  /** The target shares of assets within each category. */
  subPlans: Record<string, Amounts>;
  /** Closed days and days of imported reports, in day order. */
  days: DayRecord[];
  /** The holdings from which the ledger starts. Null if it starts empty. */
  baseline: Baseline | null;
  /** The operations that the user entered, a linked account reported or the app added. */
  ops: Operation[];
  live: LiveRecord | null;
  /** The imported report files and the period that they cover. */
  importInfo: { at: EpochMilliseconds; files: string[]; from: Day | null; to: Day | null; days: number } | null;
  alerts: unknown[];
  alertLog: unknown[];
  stakes: Stake[];
  /** The new names of renamed categories, by former name. */
  catAlias: Record<string, string>;
  /** The deleted categories and the former categories of assets, in the order of these changes. */
  formerCats?: DeletedCategory[];
  /**
   * When a backup file was last saved, as former versions of the app have recorded it. Now each device has a time of
   * its own (see `foundation/device-settings.ts`).
   */
  lastBackup: EpochMilliseconds | null;
  /** The id of the portfolio. If it is missing, `DEFAULT_PORTFOLIO_ID` applies. */
  pfId?: string;
  /** Set on a document of the first version, whose reports have to be imported again. */
  needsReimport?: true;
  inflowEdits?: InflowEdits;
  /** The linked account that the portfolio follows. */
  api?: AccountConnection;
  /** The linked account that the portfolio followed until the user disconnected it. */
  apiWas?: Record<string, unknown>;
  /** Only in a combined portfolio: its members. */
  sum?: CombinedPortfolioInfo;
}

/** The members of a combined portfolio, and the result of its last rebuild. */
export interface CombinedPortfolioInfo {
  members: string[];
  created: EpochMilliseconds;
  /** When the portfolio was last rebuilt from its members. */
  built?: EpochMilliseconds;
  /**
   * The ids of the member portfolios that couldn't be loaded at the last rebuild, for example because they were
   * deleted.
   */
  missing?: string[];
  info?: MemberInfo[];
}

/** What a combined portfolio stores about a member, to show it in a list. */
export interface MemberInfo {
  id: string;
  name: string;
  kind: 'api' | 'hand';
  ex?: string;
  chain?: string;
  lastOk?: EpochMilliseconds;
  /** The member's number of stored operations. */
  n: number;
  /** Whether the member's history begins with the holdings of an imported report. */
  base: boolean;
  /** When this member of a combined portfolio was last changed. */
  d?: EpochMilliseconds;
}

/**
 * The holdings at one point of the ledger: the units by asset (`q`) and by category (`alloc`). The units of an asset in
 * all categories add up to `q`.
 */
export interface LedgerState {
  q: Amounts;
  alloc: Allocation;
}

/**
 * Units of one asset that an operation moved: into the portfolio (only `to` is set), out of it (only `from` is set), or
 * from one category to another.
 */
export interface HoldingMove {
  id: string;
  units: number;
  from: string | null;
  to: string | null;
}

/**
 * What an operation did to the holdings, and its flow: the dollars that it brought in, negative if it took money out.
 */
export interface OperationMoves {
  flow: number;
  moves: HoldingMove[];
}

export interface LedgerEntry extends OperationMoves {
  op: Operation;
}

/** A day of the ledger with its operations. `getHoldingsAtEndOfDay` returns the holdings at its end. */
export interface LedgerDay {
  d: Day;
  /** Dollars brought in on this day, less those taken out. */
  flow: number;
  entries: LedgerEntry[];
}

/**
 * All data from which the ledger was replayed. The next replay compares it with the current data to find the first day
 * that it must replay.
 */
export interface ReplayInputs {
  /** The operations in their order, including generated ones. */
  ops: readonly Operation[];
  /** The day that each operation had when the ledger was replayed. */
  dates: readonly Day[];
  /** The generated operations, and a text that identifies the data from which they were made. */
  generated: { said: string; ops: readonly Operation[] };
  /** The day records from which prices were read when the ledger was replayed. */
  days: readonly DayRecord[];
  /**
   * For each asset, a text with the properties that affect the ledger. If one of these texts changes, all days are
   * replayed.
   */
  assetKeys: readonly string[];
  /**
   * The ids of assets that were looked up but don't exist. If one of these assets is added later, all days must be
   * replayed.
   */
  missingAssetIds: Set<string>;
  /**
   * The remaining data on which the calculated holdings depend, as a JSON text: for example the baseline, the deleted
   * categories and the share splits. If this text changes, all operations must be replayed.
   */
  otherInputs: string;
}

/** The result of replaying all operations. */
export interface LedgerReplay {
  inputs: ReplayInputs;
  /** The holdings before the first day in `steps`. */
  initialState: LedgerState;
  /** The days that have operations. */
  steps: LedgerDay[];
  /** The holdings after the last day in `steps`. */
  finalState: LedgerState;
  /**
   * The holdings after some of the days in `steps`, at regular intervals. The holdings after any other day are replayed
   * from the nearest earlier checkpoint.
   */
  checkpoints: LedgerState[];
  /**
   * The holdings that were requested last: `state` contains the holdings after the first `steps` days of the list
   * `LedgerReplay.steps`. They are stored because callers often request one day after the other.
   */
  lastRequested: { steps: number; state: LedgerState } | null;
  /**
   * The ids of assets whose closing price was needed for an operation but wasn't known yet. The latest known price was
   * used instead, so the operation's value changes with the next closing price.
   */
  assetsAwaitingClose: ReadonlySet<string>;
  /**
   * The first day with an operation that uses the live price, because its asset has no closing price on any day. The
   * next replay of the operations starts on this day or earlier, because the live price may have changed.
   * `AFTER_ALL_DAYS` if there is no such operation.
   */
  firstUnpricedDay: Day;
  /**
   * The first day that was replayed. Earlier days were copied from the previous replay. Empty if all days were
   * replayed, `AFTER_ALL_DAYS` if none were.
   */
  firstChangedDay: Day;
}

/** The units held of an asset, with their price and value. */
export interface ValuedHolding {
  /** The units held. */
  q: number;
  /** The price of one unit in dollars. */
  p: number;
  /** The value of the units held, in dollars. */
  v: number;
}

/** The result of a day in a currency. It is computed in this currency, not converted from dollars. */
export interface CurrencyDayResult {
  /**
   * The day's income, in the currency for which this result was computed. Null if the day's exchange rate is unknown.
   */
  pnl: number | null;
  /** The return of the day, as a fraction. */
  ret: number;
}

/**
 * The figures of one day, which are computed and never stored. Exchange rates have the same names as in `DayRecord`.
 */
export interface DayView {
  d: Day;
  src: string;
  fx: number | null;
  fxBuy: number | null;
  btcPx: number | null;
  fxs: Amounts | null;
  fxb?: Amounts;
  /**
   * Set if a rate in `fxs` was unknown on this day and was copied from a later day, or from the current rate if no day
   * has one.
   */
  fxGuess?: true;
  /**
   * The currencies whose rate was unknown on this day. `fxs` contains their rate of a later day, or the current one if
   * no day has any.
   */
  fxGuessed?: string[];
  ohlc: Ohlc | null;
  /** The portfolio's value in dollars: at the end of the day, or the current one in today's figures. */
  usd: number;
  /** The portfolio's value in rubles: at the end of the day, or the current one in today's figures. */
  rub: number | null;
  /** The portfolio's value in bitcoin: at the end of the day, or the current one in today's figures. */
  btc: number | null;
  /** The value of each category in dollars. Null if an imported report doesn't contain it. */
  cats: Amounts | null;
  /** The holdings by asset id. Missing if an imported report doesn't contain them. */
  a?: Record<string, ValuedHolding>;
  /** The total value of the holdings in `a`, in dollars. */
  assetSum?: number;
  /** Dollars brought in since the previous day that has figures, less those taken out. 0 if `gap` is set. */
  flow: number;
  /**
   * What must be added to `flow` after its conversion to another currency, by currency. Operations in tenge, for
   * example, have their own exchange rate, which may differ from the day's. Without this correction, a deposit in tenge
   * would show a gain or loss in tenge.
   */
  flowOwn?: Amounts;
  /**
   * The highest capital in dollars that was invested during the day. Only set if most of it was taken out again on the
   * same day. The day's return is then calculated from this capital, because `flow` contains only the small rest.
   */
  passed?: number;
  /** The income of the day in dollars. Null if the first day comes from an imported report that doesn't state it. */
  pnl: number | null;
  /**
   * The number of days since the previous day with figures. Only set if the change since then doesn't count as income,
   * because too many days lie between two imported reports or the earlier holdings are unknown.
   */
  gap?: number;
  /** The return of the day, as a fraction. */
  ret: number;
  /**
   * The portfolio's value on the previous day that has figures, in dollars. If there is no earlier day, today's figures
   * contain an estimate of the value at midnight. Null if the value is unknown. In today's figures, this is also null
   * if the value was 0 or if `gap` is set.
   */
  prevUsd: number | null;
  /** Income and return by currency. */
  cur: Record<string, CurrencyDayResult>;
  live?: true;
}

export interface LiveHolding extends ValuedHolding {
  /** The price on the last closed day, adjusted for share splits since then. Null if the asset wasn't held then. */
  prevP: number | null;
  /** Whether the price is current. This is also true for cash, which needs no quote. */
  live: boolean;
  /** The price change since midnight, as a fraction. Null or missing if it is unknown. */
  ch24?: number | null;
}

/** Today's figures. They are computed at every price update from the current holdings and the live prices. */
export interface LiveView extends DayView {
  src: 'live';
  live: true;
  a: Record<string, LiveHolding>;
  /**
   * Dollar prices of assets whose units add up to zero in the whole portfolio, because one category owes as many units
   * as another one has. These prices are needed to calculate the values of the categories.
   */
  between?: Amounts;
  assetSum: number;
  cats: Amounts;
  /**
   * The money brought into the portfolio since the previous day with figures, less the money taken out, in dollars. If
   * there is no such day, all operations count. Unlike `flow`, this isn't set to 0 when today can't be compared with an
   * earlier day.
   */
  inflow: number;
  ohlc: Ohlc;
}

/**
 * A live price in the app's price table, which has asset ids as keys. The key "__BTC" contains the reference price of
 * bitcoin.
 */
export interface PriceEntry {
  p: number;
  /** The price change since midnight, as a fraction. Null or missing if it is unknown. */
  ch24?: number | null;
  ts?: EpochMilliseconds;
  src?: string;
  /** The price in the instrument's own currency. */
  native?: number;
  /** The currency of the price in `native`. */
  cur?: string;
  /** For an average price: the exchanges from whose prices it was calculated. */
  venues?: readonly string[];
  /**
   * Set if no new price was received for hours. The asset is still valued at this price, but it doesn't count as live.
   */
  late?: true;
}
export type PriceTable = Record<string, PriceEntry | undefined>;

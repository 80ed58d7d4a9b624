/** The market datasets that the app's server collects, and the list of the largest coins. */
type NullableNumber = number | null;

/** A day with its value. Lists of these are in ascending order. */
export type DayValue = [day: string, value: number];

export interface SourceLink {
  name: string;
  url: string;
}

export interface SourcedDataset {
  source?: SourceLink;
  /** The source of the history, if it differs from `source`. */
  histSource?: SourceLink;
  /** Whether an ETF hasn't reported its flow of the last day yet, so that this day's total may be incomplete. */
  partial?: boolean;
}

interface CurrentCapitalisation {
  cap?: NullableNumber;
  /** The change of the total market capitalisation over 24 hours as a fraction. */
  ch24?: NullableNumber;
  /** The change of the total market capitalisation since midnight UTC as a fraction. */
  chDay?: NullableNumber;
  vol?: NullableNumber;
  /** Bitcoin's share of the total market capitalisation as a fraction. */
  btcD?: NullableNumber;
  /** Ether's share of the total market capitalisation as a fraction. */
  ethD?: NullableNumber;
  coins?: NullableNumber;
}

export interface Capitalisation extends SourcedDataset {
  now?: CurrentCapitalisation;
  /** The total market capitalisation in billions of dollars. */
  history?: DayValue[];
  /** Bitcoin's share of the total market capitalisation in per cent. */
  dom?: DayValue[];
}

export interface FearAndGreed extends SourcedDataset {
  /**
   * The latest value `v` of the index. `c` is the publisher's name for the value's zone, such as "Greed". `next` is the
   * time at which the next value is due.
   */
  now?: { v?: NullableNumber; c?: string; d?: string; next?: NullableNumber };
  history?: DayValue[];
}

export interface DifficultyAdjustment {
  d: string;
  difficulty: number;
  height?: NullableNumber;
  change?: NullableNumber;
}

interface DifficultyForecast {
  difficulty?: NullableNumber;
  change?: NullableNumber;
  eta?: NullableNumber;
  /** The number of blocks left until the next difficulty adjustment. */
  blocks?: NullableNumber;
  height?: NullableNumber;
}

export interface NetworkDifficulty extends SourcedDataset {
  current?: { difficulty?: NullableNumber; since?: string; height?: NullableNumber; hashrate?: NullableNumber };
  next?: DifficultyForecast | null;
  history?: DifficultyAdjustment[];
  hashHist?: DayValue[];
  /**
   * The newest block that the server knows: its height, the average time between blocks, and when the server saw it.
   */
  tip?: { height?: NullableNumber; avg?: NullableNumber; at?: NullableNumber };
}

/**
 * A day's flows into the spot Bitcoin ETFs: the total, then the flow of each fund. The total is null while some funds
 * haven't reported.
 */
export type FlowRow = [day: string, total: NullableNumber, ...funds: NullableNumber[]];

/** The flows of the spot Bitcoin ETFs in millions of dollars. */
export interface EtfFlows extends SourcedDataset {
  rows?: FlowRow[];
  funds?: string[];
  cum?: DayValue[];
  launch?: string;
  months?: DayValue[];
  weeks?: DayValue[];
  fundCum?: Record<string, NullableNumber>;
  fundInfo?: Record<string, { aum?: NullableNumber }>;
  issuers?: { fund: string; btc?: NullableNumber }[];
  assets?: NullableNumber;
}

export interface MarketDatasets {
  mcap: Capitalisation;
  fng: FearAndGreed;
  difficulty: NetworkDifficulty;
  etf: EtfFlows;
}
export type MarketDatasetId = keyof MarketDatasets;

export interface StoredMarketDataset<Data = SourcedDataset> {
  data?: Data;
  /**
   * Identifies the version of the data on the server. The app sends it with the next request. If the data haven't
   * changed since, the server doesn't send them again.
   */
  changedAt?: string | number;
  /** When the server last read the source successfully. */
  okAt?: NullableNumber;
  /** When the server last failed to read the source; missing if it has read the source successfully since. */
  failAt?: NullableNumber;
  error?: string | null;
  /** When this device stored the dataset. */
  at: number;
}

export interface DatasetSummaries {
  mcap: CurrentCapitalisation;
  fng: { v?: NullableNumber; c?: string; prev?: NullableNumber };
  difficulty: {
    difficulty?: NullableNumber;
    next?: DifficultyForecast | null;
    last?: Partial<DifficultyAdjustment> | null;
  };
  etf: { d?: string; total?: NullableNumber };
}

export type DatasetListItem = {
  [Id in MarketDatasetId]: { id: Id; summary?: DatasetSummaries[Id] | null; failAt?: NullableNumber };
}[MarketDatasetId];

export interface MarketDatasetList {
  items: DatasetListItem[];
  at: number;
}

export interface FearAndGreedIndex {
  now: { v: number; c?: string | undefined; t: number };
  prev: { v: number } | null;
  week: { v: number } | null;
  at: number;
}

export interface TopCoin {
  /** The coin's rank by market capitalisation. */
  r: number;
  /** The coin's name. */
  n: string;
  /** The coin's ticker, for example "BTC". */
  s: string;
  /** The coin's price in dollars. */
  p: NullableNumber;
  /** The market capitalisation in dollars. */
  cap: NullableNumber;
  /** The trading volume over 24 hours in dollars. */
  v: NullableNumber;
  /** The price change over an hour as a fraction. */
  c1: NullableNumber;
  /** The price change over 24 hours as a fraction. */
  c24: NullableNumber;
  /** The price change over a week as a fraction. */
  c7: NullableNumber;
  /** The number of coins in circulation. */
  sup: NullableNumber;
  logo: string;
  /** The address of a chart image with the prices of the last week. */
  sparkImg?: string;
  /** The prices of the last week, oldest first. */
  spark?: number[];
}

export interface TopCoinList {
  at: number;
  src: string;
  rows: TopCoin[];
}

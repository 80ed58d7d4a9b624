/** The market datasets that the app's server collects, one from each source. */
type Figure = number | null;

/** A day with its value. Lists of these are in ascending order. */
export type DayValue = [day: string, value: number];

export interface SourceLink {
  name: string;
  url: string;
}

export interface SourcedDocument {
  source?: SourceLink;
  /** The source of the history, when it is another one. */
  histSource?: SourceLink;
  /** Whether a day's total may cover only the funds that have reported so far. */
  partial?: boolean;
}

interface CurrentCapitalisation {
  cap?: Figure;
  /** Changes and shares are fractions. */
  ch24?: Figure;
  chDay?: Figure;
  vol?: Figure;
  btcD?: Figure;
  ethD?: Figure;
  coins?: Figure;
}

export interface Capitalisation extends SourcedDocument {
  now?: CurrentCapitalisation;
  /** The total market capitalisation in billions of dollars. */
  history?: DayValue[];
  /** Bitcoin's share of the total market capitalisation in per cent. */
  dom?: DayValue[];
}

export interface FearAndGreed extends SourcedDocument {
  /** `c` is the publisher's name of the zone. `next` is the time at which the next value is due. */
  now?: { v?: Figure; c?: string; d?: string; next?: Figure };
  history?: DayValue[];
}

export interface DifficultyAdjustment {
  d: string;
  difficulty: number;
  height?: Figure;
  change?: Figure;
}

interface DifficultyForecast {
  difficulty?: Figure;
  change?: Figure;
  eta?: Figure;
  /** The number of blocks left until the adjustment. */
  blocks?: Figure;
  height?: Figure;
}

export interface NetworkDifficulty extends SourcedDocument {
  current?: { difficulty?: Figure; since?: string; height?: Figure; hashrate?: Figure };
  next?: DifficultyForecast | null;
  history?: DifficultyAdjustment[];
  hashHist?: DayValue[];
  /**
   * The newest block that the server knows: its height, the average time between blocks, and when the server saw it.
   */
  tip?: { height?: Figure; avg?: Figure; at?: Figure };
}

/** A day's flows. The total is null while some funds haven't reported. */
export type FlowRow = [day: string, total: Figure, ...funds: Figure[]];

/** The flows of the spot Bitcoin ETFs in millions of dollars. */
export interface EtfFlows extends SourcedDocument {
  rows?: FlowRow[];
  funds?: string[];
  cum?: DayValue[];
  launch?: string;
  months?: DayValue[];
  weeks?: DayValue[];
  fundCum?: Record<string, Figure>;
  fundInfo?: Record<string, { aum?: Figure }>;
  issuers?: { fund: string; btc?: Figure }[];
  assets?: Figure;
}

export interface MarketDocuments {
  mcap: Capitalisation;
  fng: FearAndGreed;
  difficulty: NetworkDifficulty;
  etf: EtfFlows;
}
export type MarketDocumentId = keyof MarketDocuments;

export interface StoredMarketDocument<Data = SourcedDocument> {
  data?: Data;
  /** The server's version of the data. */
  changedAt?: string | number;
  /** When the server last read the source successfully, and when it last failed to. */
  okAt?: Figure;
  failAt?: Figure;
  error?: string | null;
  /** When this device stored the dataset. */
  at: number;
}

export interface DocumentSummaries {
  mcap: CurrentCapitalisation;
  fng: { v?: Figure; c?: string; prev?: Figure };
  difficulty: { difficulty?: Figure; next?: DifficultyForecast | null; last?: Partial<DifficultyAdjustment> | null };
  etf: { d?: string; total?: Figure };
}

export type DocumentListItem = {
  [Id in MarketDocumentId]: { id: Id; summary?: DocumentSummaries[Id] | null; failAt?: Figure };
}[MarketDocumentId];

export interface MarketDocumentList {
  items: DocumentListItem[];
  at: number;
}

export interface FearAndGreedIndex {
  now: { v: number; c?: string | undefined; t: number };
  prev: { v: number } | null;
  week: { v: number } | null;
  at: number;
}

export interface TopCoin {
  /** Rank, name and ticker. */
  r: number;
  n: string;
  s: string;
  /** Price, market capitalisation and volume over 24 hours, in dollars. */
  p: Figure;
  cap: Figure;
  v: Figure;
  /** The changes over an hour, a day and a week as fractions. */
  c1: Figure;
  c24: Figure;
  c7: Figure;
  /** The number of coins in circulation. */
  sup: Figure;
  logo: string;
  /** The last week's prices, as the address of a picture or as numbers. */
  sparkImg?: string;
  spark?: number[];
}

export interface TopCoinList {
  at: number;
  src: string;
  rows: TopCoin[];
}

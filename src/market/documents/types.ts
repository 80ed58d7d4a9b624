/** The figures of the whole market that the app's server collects: one document for each source. */
type Figure = number | null;

/** Lists of them ascend by day. */
export type DayValue = [day: string, value: number];

export interface SourceLink {
  name: string;
  url: string;
}

export interface Sourced {
  source?: SourceLink;
  /** Where the history comes from, if from elsewhere. */
  histSource?: SourceLink;
  /** A day's total is the sum of the funds that have reported. */
  partial?: boolean;
}

interface CapNow {
  cap?: Figure;
  /** Changes and shares are fractions. */
  ch24?: Figure;
  chDay?: Figure;
  vol?: Figure;
  btcD?: Figure;
  ethD?: Figure;
  coins?: Figure;
}

export interface Capitalisation extends Sourced {
  now?: CapNow;
  /** In billions of dollars. */
  history?: DayValue[];
  /** Bitcoin's share in per cent. */
  dom?: DayValue[];
}

export interface FearAndGreed extends Sourced {
  /** `c`: the publisher's name of the zone; `next`: when the next value is due. */
  now?: { v?: Figure; c?: string; d?: string; next?: Figure };
  history?: DayValue[];
}

export interface DifficultyAdjustment {
  d: string;
  difficulty: number;
  height?: Figure;
  change?: Figure;
}

interface Forecast {
  difficulty?: Figure;
  change?: Figure;
  eta?: Figure;
  /** Left until it. */
  blocks?: Figure;
  height?: Figure;
}

export interface NetworkDifficulty extends Sourced {
  current?: { difficulty?: Figure; since?: string; height?: Figure; hashrate?: Figure };
  next?: Forecast | null;
  history?: DifficultyAdjustment[];
  hashHist?: DayValue[];
  /** The last block that the server saw, the usual time of one, and when it saw it. */
  tip?: { height?: Figure; avg?: Figure; at?: Figure };
}

/** A total of null: not all funds have reported yet. */
export type FlowRow = [day: string, total: Figure, ...funds: Figure[]];

/** Amounts are in millions of dollars. */
export interface EtfFlows extends Sourced {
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

export interface StoredMarketDocument<Data = Sourced> {
  data?: Data;
  /** The server's mark of the data's version. */
  changedAt?: string | number;
  /** The server's last good and last failed read of the source. */
  okAt?: Figure;
  failAt?: Figure;
  error?: string | null;
  /** When this device stored it. */
  at: number;
}

export interface Summaries {
  mcap: CapNow;
  fng: { v?: Figure; c?: string; prev?: Figure };
  difficulty: { difficulty?: Figure; next?: Forecast | null; last?: Partial<DifficultyAdjustment> | null };
  etf: { d?: string; total?: Figure };
}

export type DocumentListItem = {
  [Id in MarketDocumentId]: { id: Id; summary?: Summaries[Id] | null; failAt?: Figure };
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
  /** Rank, name, symbol. */
  r: number;
  n: string;
  s: string;
  /** Price, capitalisation, volume of 24 hours. */
  p: Figure;
  cap: Figure;
  v: Figure;
  /** Changes over an hour, a day and a week, as fractions. */
  c1: Figure;
  c24: Figure;
  c7: Figure;
  /** Coins in circulation. */
  sup: Figure;
  logo: string;
  /** The week, as a picture's address or as prices. */
  sparkImg?: string;
  spark?: number[];
}

export interface TopList {
  at: number;
  src: string;
  rows: TopCoin[];
}

/** The alerts' rules and their history, as the diary keeps them. They are the app's, and go along to every portfolio. */
import type { Asset, Day, EpochMilliseconds } from '../types';

export type AlertType =
  | 'price'
  | 'assetDay'
  | 'value'
  | 'pnlDay'
  | 'plan'
  | 'summary'
  | 'jump'
  | 'myMoves'
  | 'liq'
  | 'mkDiff'
  | 'mkEtf'
  | 'draw';

export type JumpTarget = 'portfolio' | 'fx' | 'asset' | 'index';

/** What a form decides. Each type reads only its own. */
export interface AlertRuleFields {
  type: AlertType;
  repeat: 'once' | 'daily' | 'each';
  asset?: string;
  cond?: 'above' | 'below';
  /** Dollars, per cent or percentage points. */
  value?: number;
  /** "in" and "out" are of the funds' flows. */
  dir?: 'any' | 'up' | 'down' | 'in' | 'out';
  /** "HH:MM" of the summary. */
  time?: string;

  target?: JumpTarget;
  /** The TradingView ticker of an index. */
  quote?: string;
  /** Minutes. */
  window?: number;
  /** Per cent within an hour and within a day, for every asset held. */
  h1?: number;
  h24?: number;

  /** The coin of liquidations, empty for any; of a rule on an asset, that asset's symbol. */
  sym?: string | null;
  /** Dollars of a liquidation, millions of a day's flows. */
  min?: number;
  side?: 'any' | 'long' | 'short';
  ex?: string;

  /** The instrument, and the drawing on it. */
  key?: string;
  draw?: string;
  /** Of the chart and of the drawing's tool. */
  title?: string;
  name?: string;
}

/** A rule on an asset keeps how that is quoted: the portfolio opened next may lack it. */
export interface StoredAlertRule extends AlertRuleFields, Partial<Pick<Asset, 'ticker' | 'source' | 'tv' | 'cur'>> {
  id: string;
  enabled: boolean;
  lastFired?: EpochMilliseconds;
  firedDay?: Day | null;
  /** The portfolio whose value it watches. */
  pf?: string;
  /** Since when a share's price is in its units, and how many of these were one when the person set it: a split has changed both. */
  setAt?: EpochMilliseconds;
  units?: number;
  /** An earlier version kept the price itself as it was set. */
  asSet?: number;
  /** Of "myMoves": when each rule that it stands for fired last. */
  fired?: Record<string, EpochMilliseconds>;
  /** Of such a rule, which is never stored. */
  parent?: string;
}

/** The two lines of a notification. */
export interface NotificationText {
  title: string;
  body: string;
}

export interface AlertLogEntry extends NotificationText {
  id: string;
  /** The rule. */
  alert: string | null;
  t: EpochMilliseconds;
  read: boolean;
  /** A sharp move: shown, but not counted on the bell. */
  vol?: boolean;
  type?: AlertType | null;
  asset?: string | null;
  key?: string | null;
  level?: { v: number; cond: StoredAlertRule['cond'] } | null;
  /** Fired by the host's background job. */
  bg?: true;
}

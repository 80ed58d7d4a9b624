/**
 * The alert rules and the alert history as the diary stores them. All portfolios share them, so they are copied into
 * each portfolio that is opened.
 */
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

/** The fields of an alert rule that the form sets. Each alert type uses only some of them. */
export interface AlertRuleFields {
  type: AlertType;
  repeat: 'once' | 'daily' | 'each';
  asset?: string;
  cond?: 'above' | 'below';
  /**
   * The threshold that triggers the alert. The alert type determines whether it is in dollars, per cent or percentage
   * points.
   */
  value?: number;
  /** The direction of the change. "in" and "out" are directions of the flows of exchange-traded funds. */
  dir?: 'any' | 'up' | 'down' | 'in' | 'out';
  /** The time of the daily summary, "HH:MM". */
  time?: string;

  target?: JumpTarget;
  /** The TradingView ticker of an index. */
  quote?: string;
  /** The time span of a sharp price move, in minutes. */
  window?: number;
  /** The threshold of a held asset's price move within one hour, in per cent. */
  h1?: number;
  /** The threshold of a held asset's price move within 24 hours, in per cent. */
  h24?: number;

  /**
   * The coin whose liquidations are watched; empty for any coin. In a rule on an asset, the asset's trading pair, such
   * as "BTCUSDT".
   */
  sym?: string | null;
  /**
   * The smallest liquidation that triggers the alert, in dollars, or the smallest daily fund flow, in millions of
   * dollars.
   */
  min?: number;
  side?: 'any' | 'long' | 'short';
  ex?: string;

  /** The key of the instrument whose chart contains the drawing. */
  key?: string;
  /** The id of the chart drawing that triggers the alert when the price crosses it. */
  draw?: string;
  /** The title of the chart that contains the drawing, such as "SOL". The alert's text begins with it. */
  title?: string;
  /** The name of the drawing tool, for the alert's text. */
  name?: string;
}

/**
 * An alert rule as it is stored. A rule on an asset also stores how the asset is quoted, because the portfolio that is
 * opened next may not contain it.
 */
export interface StoredAlertRule extends AlertRuleFields, Partial<Pick<Asset, 'ticker' | 'source' | 'tv' | 'cur'>> {
  id: string;
  enabled: boolean;
  lastFired?: EpochMilliseconds;
  firedDay?: Day | null;
  /** The id of the portfolio whose value is watched. */
  pf?: string;
  /**
   * When the user saved the rule, or when its price level was last converted after a share split. Later splits still
   * have to be applied to the level. Only set for alerts on the price of a stock or on a drawing in its chart, and
   * missing in rules of earlier app versions.
   */
  setAt?: EpochMilliseconds;
  /**
   * How many units one unit has become through splits since the user set the price level. Missing if there was no
   * split.
   */
  units?: number;
  /**
   * The price level that the user originally entered. Missing unless an earlier version of the app has converted the
   * level after a share split. The app then repeats the conversion from this value.
   */
  asSet?: number;
  /** When each rule that was generated from this one was last triggered. Only set for type "myMoves". */
  fired?: Record<string, EpochMilliseconds>;
  /**
   * The id of the "myMoves" rule from which this rule was generated. Only set on generated rules, which aren't stored
   * in the diary.
   */
  parent?: string;
}

/** The two lines of a notification. */
export interface NotificationText {
  title: string;
  body: string;
}

export interface AlertLogEntry extends NotificationText {
  id: string;
  /** The id of the alert rule; null if it is unknown. */
  alert: string | null;
  t: EpochMilliseconds;
  read: boolean;
  /**
   * Whether the alert reports a sharp move of a price, an exchange rate or the portfolio's value. Such alerts are
   * listed in the history but not counted on the bell icon. If this field is missing, the type of the alert's rule
   * decides.
   */
  vol?: boolean;
  type?: AlertType | null;
  asset?: string | null;
  key?: string | null;
  level?: { v: number; cond: StoredAlertRule['cond'] } | null;
  /** Set if the background job of the native host triggered the alert. */
  bg?: true;
}

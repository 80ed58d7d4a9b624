/**
 * The types for checking alert rules: the market and portfolio data that rules are compared with, and the resulting
 * alerts.
 */
import type { NotificationText, StoredAlertRule } from '../../diary/document/alert-records';
import type { Day, LiveView, EpochMilliseconds } from '../../diary/types';

/**
 * How far a value has moved within a window. `up` is the change from its lowest point and `down` the change from its
 * highest, both as fractions.
 */
export interface PriceMove {
  up: number;
  down: number;
  cur: number;
  lo: number;
  hi: number;
}

/** The current prices of a drawing's lines, and the current market price. */
export interface DrawingLines {
  /** A text that changes when the drawing is moved, or when the prices of its lines are calculated in another way. */
  shape: string;
  prices: number[];
  price: number;
}

/** A category's actual and planned share of the portfolio, and their difference, as fractions. */
export interface PlanRow {
  name: string;
  share: number;
  plan: number;
  dev: number;
}

/** The data by which rules are checked. A value that is missing or too old is null. */
export interface RuleCheckContext {
  now: EpochMilliseconds;
  /** The id of the open portfolio. */
  portfolioId: string;
  /** Today's figures of the portfolio. Null for an empty diary, and until the figures are calculated after a start. */
  live: LiveView | null;
  /**
   * Whether the portfolio's value can be used for alerts. This is false, for example, while a held share may have been
   * split.
   */
  isPortfolioValueReady: boolean;
  /**
   * Whether alerts on today's change must wait, because this change isn't known yet or the days before today aren't
   * closed. If these days can't be closed within ten minutes, the alerts no longer wait for them.
   */
  isAwaitingDayClose: boolean;
  getPrice(rule: StoredAlertRule): number | null;
  /**
   * Returns the change of the asset's market price since midnight, as a fraction. Null if the change is zero or
   * unknown.
   */
  getMarketDayChange(rule: StoredAlertRule): number | null;
  getMove(rule: StoredAlertRule): PriceMove | null;
  getDrawingLines(rule: StoredAlertRule): DrawingLines | null;
  /** Whether the rule's share hasn't been traded after the given day, for example because a weekend follows it. */
  isStockUntradedAfter(rule: StoredAlertRule, day: Day): boolean;
  /** Whether the price of the rule's share has jumped so far that the share may have been split. */
  isStockSplitSuspected(rule: StoredAlertRule): boolean;
  /** Converts a share's last closing price to the new units if the share has been split since. */
  adjustClosingPriceForSplit(rule: StoredAlertRule, close: number): number;
  listPlanRows(live: LiveView): readonly PlanRow[];
}

/** On which side of each line of a drawing the price was: 1 above, −1 below, 0 unknown. */
export interface LineSides {
  shape: string;
  s: number[];
}

export interface CrossingMemory {
  /**
   * For each alert rule on a drawing, by the rule's id: whether the price was above or below the drawing's lines at the
   * last check.
   */
  sides: Map<string, LineSides>;
}

export interface FiredAlert extends NotificationText {
  rule: StoredAlertRule;
}

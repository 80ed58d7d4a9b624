import type { NotificationText, StoredAlertRule } from '../../diary/document/alert-records';
import type { LiveView, EpochMilliseconds } from '../../diary/types';

/** How far a value has come within a window: from its lowest point and from its highest, as fractions. */
export interface PriceMove {
  up: number;
  down: number;
  cur: number;
  lo: number;
  hi: number;
}

/** A drawing's lines, and the price against them. */
export interface DrawingLines {
  /** Differs as soon as the drawing is moved. */
  shape: string;
  prices: number[];
  price: number;
}

/** A category's share of the portfolio against its plan, as fractions. */
export interface PlanRow {
  name: string;
  share: number;
  plan: number;
  dev: number;
}

/** All that the check knows of the world. What is missing or too old is null. */
export interface CheckContext {
  now: EpochMilliseconds;
  /** The open portfolio. */
  pf: string;
  /** Null for an empty diary. */
  live: LiveView | null;
  /** No held asset is still waiting for its price. */
  settled: boolean;
  /** The view's "today" still counts from another moment than midnight. */
  awaitsClose: boolean;
  price(rule: StoredAlertRule): number | null;
  /** Of the rule's asset by its own market, as a fraction. */
  marketDay(rule: StoredAlertRule): number | null;
  move(rule: StoredAlertRule): PriceMove | null;
  lines(rule: StoredAlertRule): DrawingLines | null;
  /** The share's price has jumped, and may count in other units than all before. */
  mayBeSplit(rule: StoredAlertRule): boolean;
  /** The price of the last close, of a share that was split since. */
  inNewUnits(rule: StoredAlertRule, close: number): number;
  plan(live: LiveView): readonly PlanRow[];
}

/** Where the price stood against each line of a drawing: 1 above, −1 below, 0 not known yet. */
export interface LineSides {
  shape: string;
  s: number[];
}

export interface CrossingMemory {
  /** By rule. */
  sides: Map<string, LineSides>;
}

export interface FiredAlert extends NotificationText {
  rule: StoredAlertRule;
}

import { MINUTE } from '../../src/foundation/time/durations';
import type { DatasetSpec } from '../dataset-cache/dataset-cache';

/** How often the data is updated. The texts of the market pages name this interval, so they must be changed with it. */
export const UPDATE_INTERVAL_MS = 10 * MINUTE;

export interface SourceSite {
  name: string;
  url: string;
}

/** Describes the data of one market page: where it is loaded from, and its main figures. */
export interface MarketDatasetSpec<Data> extends DatasetSpec<Data> {
  /** Returns the main figures, for the page's tile and for alerts. */
  summary(data: Data): object | undefined;
}

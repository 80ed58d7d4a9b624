import { MINUTE } from '../../src/foundation/time/durations';
import type { DocumentSpec } from '../gathering/document-cache';

/** The pages tell their readers of this pace. */
export const UPDATE_INTERVAL_MS = 10 * MINUTE;

export interface SourceSite {
  name: string;
  url: string;
}

/** What stands behind one market page. */
export interface MarketDocument<Data> extends DocumentSpec<Data> {
  /** The few figures of its tile and its alerts. */
  summary(data: Data): object | undefined;
}

/**
 * The conditions: the server's settings for what users see. The app always reads this stored copy, so that they also
 * apply offline.
 */
import type { EpochMilliseconds } from '../../diary/types';
import { createDeviceRecord } from '../device-record';
import { type ServerConditions, momentOf, parseConditions, parseTextList } from './records';

interface Copy {
  cfg: ServerConditions | null;
  /** How far the server's clock is ahead of the device's, in milliseconds. */
  skew: number;
  /** When the conditions were received, by the device's clock. */
  at: EpochMilliseconds | null;
  /** The ids of the banners on the overview that the user has closed: dated events and notices of the app itself. */
  dismissed: string[];
}

/** The name of the record in the device's storage. */
export const CONDITIONS_FILE = 'qz-conditions';

export const copy = createDeviceRecord<Copy>(CONDITIONS_FILE, ({ cfg, skew, at, dismissed }) => ({
  cfg: parseConditions(cfg),
  skew: momentOf(skew) ?? 0,
  at: momentOf(at),
  dismissed: parseTextList(dismissed),
}));

/** The stored conditions, or null if none were received yet. */
export function config(): ServerConditions | null {
  return copy.get().cfg;
}

/** The current time by the server's clock. */
export function now(): EpochMilliseconds {
  return Date.now() + copy.get().skew;
}

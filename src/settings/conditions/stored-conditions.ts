/**
 * The conditions: the server's settings for what users see. The app always reads this stored copy, so that they also
 * apply offline.
 */
import type { EpochMilliseconds } from '../../diary/types';
import { createDeviceRecord } from '../device-record';
import { type OwnerSettings, parseTimestamp, parseServerOwnerSettings, parseTextList } from './parse-conditions';

interface StoredOwnerSettings {
  cfg: OwnerSettings | null;
  /** How far the server's clock is ahead of the device's, in milliseconds. */
  skew: number;
  /**
   * When the app last received the server's settings for what users see, by the device's clock. Null if it never has.
   */
  at: EpochMilliseconds | null;
  /** The ids of the banners on the overview that the user has closed: dated events and notices of the app itself. */
  dismissed: string[];
}

/**
 * The name under which the server's settings for what users see are stored on the device. The event `aux:changed`
 * reports this name when another browser tab has changed them.
 */
export const CONDITIONS_RECORD = 'qz-conditions';

export const storedOwnerSettings = createDeviceRecord<StoredOwnerSettings>(
  CONDITIONS_RECORD,
  ({ cfg, skew, at, dismissed }) => ({
    cfg: parseServerOwnerSettings(cfg),
    skew: parseTimestamp(skew) ?? 0,
    at: parseTimestamp(at),
    dismissed: parseTextList(dismissed),
  }),
);

/** Returns the stored copy of the server's settings for what users see, or null if none were received yet. */
export function getServerOwnerSettings(): OwnerSettings | null {
  return storedOwnerSettings.get().cfg;
}

/** The current time by the server's clock. */
export function getServerTime(): EpochMilliseconds {
  return Date.now() + storedOwnerSettings.get().skew;
}

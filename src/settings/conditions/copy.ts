/** The device's copy of the owner's conditions: every decision is taken from it, offline too, by the server's clock. */
import type { EpochMilliseconds } from '../../diary/types';
import { createDeviceRecord } from '../device-record';
import { type ServerConditions, momentOf, parseConditions, parseTextList } from './records';

interface Copy {
  cfg: ServerConditions | null;
  /** The server's clock minus the device's. */
  skew: number;
  /** When the answer came, by the device's clock. */
  at: EpochMilliseconds | null;
  /** The strips at the top of the overview that were closed: events, and what the app says there by itself. */
  dismissed: string[];
}

export const CONDITIONS_FILE = 'qz-conditions';

export const copy = createDeviceRecord<Copy>(CONDITIONS_FILE, ({ cfg, skew, at, dismissed }) => ({
  cfg: parseConditions(cfg),
  skew: momentOf(skew) ?? 0,
  at: momentOf(at),
  dismissed: parseTextList(dismissed),
}));

export function config(): ServerConditions | null {
  return copy.get().cfg;
}

/** The server's time. */
export function now(): EpochMilliseconds {
  return Date.now() + copy.get().skew;
}

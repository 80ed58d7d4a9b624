/** The device's copy of the owner's conditions: every decision is taken from it, offline too, by the server's clock. */
import type { Ms } from '../../diary/types';
import { deviceRecord } from '../device-record';
import { type Config, momentOf, readConfig, textsOf } from './records';

interface Copy {
  cfg: Config | null;
  /** The server's clock minus the device's. */
  skew: number;
  /** When the answer came, by the device's clock. */
  at: Ms | null;
  /** The strips at the top of the overview that were closed: events, and what the app says there by itself. */
  dismissed: string[];
}

export const FILE = 'qz-conditions';

export const copy = deviceRecord<Copy>(FILE, ({ cfg, skew, at, dismissed }) => ({
  cfg: readConfig(cfg),
  skew: momentOf(skew) ?? 0,
  at: momentOf(at),
  dismissed: textsOf(dismissed),
}));

export function config(): Config | null {
  return copy.get().cfg;
}

/** The server's time. */
export function now(): Ms {
  return Date.now() + copy.get().skew;
}

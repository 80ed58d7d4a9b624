/** Stores what this device has reported to the app server. */
import { hex, random } from '../../account/keys/cipher';
import type { EpochMilliseconds } from '../../diary/types';
import { store } from '../../foundation/store';
import { recordOrEmpty } from '../../foundation/type-guards';
import { toText } from '../link/parse-fields';

const FILE = 'qz-apilinks';

interface Memory {
  /** A random id of this device, which separates its keys from those of other devices. */
  dev: string;
  /** Ids of revoked keys that were deleted here, which the server doesn't know yet. */
  ack: string[];
  /**
   * The last report that the server accepted: a text that identifies its contents, its time, its user, and whether it
   * contained keys.
   */
  sig?: string | null;
  at?: EpochMilliseconds;
  user?: string;
  had?: boolean;
}

let known: Memory | undefined;

export function loadReportState(): Memory {
  if (known) return known;
  const stored = recordOrEmpty(store.loadAux(FILE));
  const dev = toText(stored['dev']);
  const ack = stored['ack'];
  known = { ...stored, dev: /^[0-9a-f]{8}$/.test(dev) ? dev : hex(random(4)), ack: Array.isArray(ack) ? ack : [] };
  // Stored before the first report. If the response were lost, the server would otherwise keep the keys of an unknown
  // device.
  if (known.dev !== dev) store.saveAux(FILE, known);
  return known;
}

export function saveReportState(changes: Partial<Memory>): void {
  store.saveAux(FILE, Object.assign(loadReportState(), changes));
}

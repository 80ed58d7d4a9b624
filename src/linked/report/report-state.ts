/** What this device remembers of its reports. */
import { hex, random } from '../../account/keys/cipher';
import type { EpochMilliseconds } from '../../diary/types';
import { store } from '../../foundation/store';
import { recordOrEmpty } from '../../foundation/type-guards';
import { toText } from '../link/parse-fields';

const FILE = 'qz-apilinks';

interface Memory {
  /** Made by chance: the links of one device never touch those of another. */
  dev: string;
  /** Links whose keys were deleted here, which the server hasn't heard yet. */
  ack: string[];
  /** The last report that the server took: its signature, when, of whom, and whether it had links. */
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
  // Before it is first sent: a report whose answer is lost would else leave its links on the server for good.
  if (known.dev !== dev) store.saveAux(FILE, known);
  return known;
}

export function saveReportState(changes: Partial<Memory>): void {
  store.saveAux(FILE, Object.assign(loadReportState(), changes));
}

/** Stores what this device has reported to the app server about its exchange keys. */
import { toHex, createRandomBytes } from '../../account/encryption/cipher';
import type { EpochMilliseconds } from '../../diary/types';
import { store } from '../../foundation/store';
import { recordOrEmpty } from '../../foundation/type-guards';
import { getFirstNonEmptyText } from '../connection/parse-fields';

const RECORD_NAME = 'qz-apilinks';

interface ExchangeKeyReportState {
  /** A random id of this device, by which the server tells this device's keys from those of other devices. */
  dev: string;
  /** Ids of revoked keys that this device has deleted without having told the server yet. */
  ack: string[];
  /**
   * Identifies the contents of the last report that the server accepted, so that the same report isn't repeated too
   * soon. Null after a revoked key was deleted, so that the next report is sent in any case.
   */
  sig?: string | null;
  /** When the server accepted this device's last report about its exchange keys. */
  at?: EpochMilliseconds;
  /** The id of the user who was signed in when the last report was accepted. */
  user?: string;
  /** Whether the last report that the server accepted contained any exchange keys. */
  had?: boolean;
}

let cachedState: ExchangeKeyReportState | undefined;

export function loadExchangeKeyReportState(): ExchangeKeyReportState {
  if (cachedState) return cachedState;
  const stored = recordOrEmpty(store.loadAux(RECORD_NAME));
  const dev = getFirstNonEmptyText(stored['dev']);
  const ack = stored['ack'];
  cachedState = {
    ...stored,
    dev: /^[0-9a-f]{8}$/.test(dev) ? dev : toHex(createRandomBytes(4)),
    ack: Array.isArray(ack) ? ack : [],
  };
  // A new device id is stored before the first report. Otherwise, if the response were lost, the server would keep the
  // keys of an unknown device.
  if (cachedState.dev !== dev) store.saveAux(RECORD_NAME, cachedState);
  return cachedState;
}

export function saveExchangeKeyReportState(changes: Partial<ExchangeKeyReportState>): void {
  store.saveAux(RECORD_NAME, Object.assign(loadExchangeKeyReportState(), changes));
}

/**
 * Stores the last event that was checked for alerts. The background job reads and writes the same files, so that no
 * event is reported twice.
 */
import { native } from '../../foundation/native';
import { parseJson } from '../../foundation/storage/parse-json';
import { store } from '../../foundation/store';
import { listEnabledRulesOfTypes } from '../rules/rule-list';
import { readNativeHostFile } from './import-fired-alerts';

interface LastSeenStore<Value> {
  /**
   * Returns the last event that was checked for alerts, or null if none is stored or the stored one can't be read. A
   * liquidation is stored as its id, which is 0 after `clear`.
   */
  read(): Value | null;
  write(value: Value): void;
  /** Forgets the last event. The next check then only stores the latest event and reports nothing. */
  clear(): void;
}

function createLastSeenStore<Value>(name: string, emptyValue: Value | null): LastSeenStore<Value> {
  const [fileName, recordName] = [`${name}.json`, `qz-${name}`];
  const read = (): Value | null =>
    native.available ? parseJson<Value>(readNativeHostFile(fileName)) : store.loadAux<Value>(recordName);
  const write = (value: Value | null): void => {
    if (native.available) native.sync('writeFile', fileName, JSON.stringify(value));
    else store.saveAux(recordName, value);
  };
  return { read, write, clear: () => void (read() && write(emptyValue)) };
}

export interface LastSeenMarketNews {
  /** The block height or the date of the last adjustment of Bitcoin's mining difficulty; null if it is unknown. */
  diff: string | null;
  /** The last day for which the flows of the Bitcoin funds are known; null if there is none. */
  etf: string | null;
}

/** The id of the last liquidation that was checked. */
export const lastSeenLiquidation = createLastSeenStore<number>('liq-seen', 0);
export const lastSeenMarketNews = createLastSeenStore<LastSeenMarketNews>('mk-seen', null);

/**
 * Clears the last seen events of alert types without an enabled rule. Events that happen until the next rule is enabled
 * are not reported.
 */
export function clearUnusedLastSeenEvents(): void {
  if (listEnabledRulesOfTypes('liq').length === 0) lastSeenLiquidation.clear();
  if (listEnabledRulesOfTypes('mkDiff', 'mkEtf').length === 0) lastSeenMarketNews.clear();
}

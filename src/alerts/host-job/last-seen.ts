/** The last thing that a tick has seen. The host's job reads and writes the same file, so nothing is told twice. */
import { native } from '../../foundation/native';
import { parseJson } from '../../foundation/storage/parse-json';
import { store } from '../../foundation/store';
import { listEnabledRules } from '../rules/list';
import { readHostFile } from './import-fired-alerts';

interface Mark<Value> {
  /** Null when there is none, or when it can't be read. */
  read(): Value | null;
  write(value: Value): void;
  /** The next look only remembers. */
  forget(): void;
}

function markIn<Value>(name: string, none: Value | null): Mark<Value> {
  const [file, record] = [`${name}.json`, `qz-${name}`];
  const read = (): Value | null =>
    native.available ? parseJson<Value>(readHostFile(file)) : store.loadAux<Value>(record);
  const write = (value: Value | null): void => {
    if (native.available) native.sync('writeFile', file, JSON.stringify(value));
    else store.saveAux(record, value);
  };
  return { read, write, forget: () => void (read() && write(none)) };
}

export interface LastSeenMarketNews {
  /** The last adjustment of the difficulty. */
  diff: string | null;
  /** The last day whose flows are known. */
  etf: string | null;
}

/** The id of a liquidation. */
export const lastSeenLiquidation = markIn<number>('liq-seen', 0);
export const lastSeenMarketNews = markIn<LastSeenMarketNews>('mk-seen', null);

/** Nobody looks while no rule of a kind is on, and what happened meanwhile is no news to the next one. */
export function clearUnusedLastSeen(): void {
  if (listEnabledRules('liq').length === 0) lastSeenLiquidation.forget();
  if (listEnabledRules('mkDiff', 'mkEtf').length === 0) lastSeenMarketNews.forget();
}

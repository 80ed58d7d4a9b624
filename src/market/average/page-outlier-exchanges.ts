/** The strays that this device knows, also after a restart. */
import { store } from '../../foundation/store';
import { listOr, recordOr } from '../../foundation/untrusted';
import { isExchange } from '../exchanges/exchanges';
import { OutlierExchanges } from './outlier-exchanges';

const FILE = 'qz-strays';

const exchangesOf = (known: unknown): string[] =>
  listOr(known).filter((ex): ex is string => typeof ex === 'string' && isExchange(ex));

export const outlierExchanges = new OutlierExchanges({
  load: () => new Map(Object.entries(recordOr(store.loadAux(FILE))).map(([pair, known]) => [pair, exchangesOf(known)])),
  save: (known) => void store.saveAux(FILE, Object.fromEntries(known)),
});

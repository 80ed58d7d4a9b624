/** The outlier exchanges that this device has recognised. They are stored and survive a restart. */
import { store } from '../../foundation/store';
import { arrayOrEmpty, recordOrEmpty } from '../../foundation/type-guards';
import { isExchangeId } from '../exchanges/exchanges';
import { OutlierExchanges } from './outlier-exchanges';

const FILE = 'qz-strays';

const exchangesOf = (known: unknown): string[] =>
  arrayOrEmpty(known).filter((ex): ex is string => typeof ex === 'string' && isExchangeId(ex));

export const outlierExchanges = new OutlierExchanges({
  load: () =>
    new Map(Object.entries(recordOrEmpty(store.loadAux(FILE))).map(([pair, known]) => [pair, exchangesOf(known)])),
  save: (known) => void store.saveAux(FILE, Object.fromEntries(known)),
});

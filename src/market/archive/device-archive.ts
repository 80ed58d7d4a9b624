/**
 * The candle archive of this device. Only a native host stores it; in a plain browser it exists in memory while the
 * page is open.
 */
import { native } from '../../foundation/native';
import { store } from '../../foundation/store';
import { CandleArchive } from './archive';

export const candleArchive = new CandleArchive({
  get available() {
    return native.available;
  },
  load: (name) => store.loadAux(name),
  save: (name, record) => store.saveAux(name, record),
  remove: (name) => store.clearAux(name),
});

/** The live loop, as the shell's face offers it. */
import { rerender } from './go';
import { quoteList } from './quotes';
import { refreshLive } from './refresh-live';
import { save } from './save';
import { statusText } from './status';

function afterDataChange(): void {
  save();
  refreshLive({ noView: true });
  rerender();
}

export const loop = {
  background: () => false,
  startLoop: () => {},
  tick: (_force = false) => {},
  syncSources: () => 0,
  mapPrices: () => {},
  quoteList, refreshLive, save, statusText, afterDataChange,
};

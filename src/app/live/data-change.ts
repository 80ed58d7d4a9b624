/** What follows every change of the diary. */
import { engine } from '../../diary/engine';
import { QZ } from '../../foundation/qz';
import { ignoreFailure } from '../../foundation/time/waiting';
import { candles } from '../../market/candles';
import { ex } from '../../market/ex';
import type { MarketKey } from '../../market/types';
import { pullDayOpens } from '../days/open-prices';
import { updatePageAfterChange } from '../pages/navigation';
import { saveImmediately } from '../save';
import { state } from '../state';
import { mapPrices } from './map-prices';
import { symbolsToPoll } from './market-keys';
import { refreshLive } from './refresh-live';
import { tick } from './tick';
import { pull24 } from './tickers';
import { fetchNewShareQuotes } from './tv-loop';

const CANDLES_IN = 1500;

let timer: ReturnType<typeof setTimeout> | undefined;

/** Drawings made on an exchange's chart belong to the average's chart now. Answers how many lists moved. */
export function syncSources(): number {
  const settings = engine.get()?.settings;
  return settings ? ex.migrateDrawings(settings) : 0;
}

/** A new asset shows its price and its change of the day at once, not with the next turn of the slower loops. */
async function introduce(keys: readonly MarketKey[]): Promise<void> {
  void fetchNewShareQuotes();
  if (keys.length === 0) return;
  await pull24(keys);
  await pullDayOpens(keys);
}

/** Figures, screens, alerts and charts follow a diary that has changed. Nothing is written. */
export function refreshAfterDataChange(): void {
  mapPrices();
  refreshLive({ noView: true });
  updatePageAfterChange();
  void tick(true);
  ignoreFailure(introduce(symbolsToPoll().filter((key) => state.quotes[key]?.ch24 == null)));
  QZ.alerts?.sync();
  QZ.emit('data:changed');
  clearTimeout(timer);
  timer = setTimeout(() => ignoreFailure(candles.sync()), CANDLES_IN);
}

/**
 * After a change by the person: the diary is written at once, and figures and screens follow before this returns.
 * `done` is shown as a toast only once the write has succeeded; a failure is told every time, and not by the caller.
 *
 *     sheet.close();
 *     void app.afterDataChange(T('Актив сохранён'));
 *
 * Whoever has more to do on success awaits the answer: `if (await app.afterDataChange()) showCard()`.
 */
export function afterDataChange(done?: string): Promise<boolean> {
  syncSources();
  const written = saveImmediately(done);
  refreshAfterDataChange();
  return written;
}

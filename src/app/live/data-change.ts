/** Updates everything that depends on the diary after a change. */
import { engine } from '../../diary/engine';
import { emit } from '../../foundation/bus';
import { QZ } from '../../foundation/qz';
import { ignoreFailure } from '../../foundation/time/waiting';
import { candles } from '../../market/candles';
import { ex } from '../../market/ex';
import type { MarketKey } from '../../market/types';
import { fetchMidnightPrices } from '../days/market-midnight-prices';
import { updatePageAfterDiaryChange } from '../pages/navigation';
import { saveDiaryNow } from '../save';
import { state } from '../state';
import { updateAssetPrices } from './map-prices';
import { listMarketKeysToPoll } from './market-keys';
import { refreshLiveFigures } from './refresh-live';
import { updatePricesAndFigures } from './tick';
import { fetch24HourChanges } from './tickers';
import { refreshStockQuotesIfTickersAdded } from './tv-loop';

const CANDLE_SYNC_DELAY = 1500;

let timer: ReturnType<typeof setTimeout> | undefined;

/**
 * Copies drawings from the charts of single exchanges to the charts of the average price, once for each chart. Returns
 * how many charts were copied now.
 */
export function copyDrawingsToAverageCharts(): number {
  const settings = engine.get()?.settings;
  return settings ? ex.migrateDrawings(settings) : 0;
}

/** Fetches the price and today's change of new assets at once, without waiting for the slower loops. */
async function fetchNewAssetPrices(keys: readonly MarketKey[]): Promise<void> {
  void refreshStockQuotesIfTickersAdded();
  if (keys.length === 0) return;
  await fetch24HourChanges(keys);
  await fetchMidnightPrices(keys);
}

/** Updates figures, screens, alerts and charts after a change of the diary, without saving it. */
export function refreshAfterDiaryChange(): void {
  updateAssetPrices();
  refreshLiveFigures({ noView: true });
  updatePageAfterDiaryChange();
  void updatePricesAndFigures(true);
  ignoreFailure(fetchNewAssetPrices(listMarketKeysToPoll().filter((key) => state.quotes[key]?.ch24 == null)));
  QZ.alerts?.sync();
  emit('data:changed');
  clearTimeout(timer);
  timer = setTimeout(() => ignoreFailure(candles.sync()), CANDLE_SYNC_DELAY);
}

/**
 * Saves the diary after a change by the user, and updates figures and screens before it returns. The promise tells
 * whether the diary was saved: `if (await saveAndRefreshDiary()) showCard()`. `successMessage` is shown as a toast
 * after saving. The caller needn't report a failure, because this function does.
 */
export function saveAndRefreshDiary(successMessage?: string): Promise<boolean> {
  copyDrawingsToAverageCharts();
  const written = saveDiaryNow(successMessage);
  refreshAfterDiaryChange();
  return written;
}

/**
 * What the app does when its events are sent. Handlers of the same event run in the order in which they are registered
 * here.
 */
import { emit, on } from '../../foundation/bus';
import { ignoreFailure } from '../../foundation/time/waiting';
import { series } from '../../market/series';
import { redrawApp } from '../frame/redraw';
import { redrawCurrentPage } from '../pages/navigation';
import { refreshExchangeRates } from '../rates/fx-rates';
import { updateAssetPrices } from './map-prices';
import { refreshLiveFigures } from './refresh-live';
import { updatePastExchangeRates, updateSlowData } from './slow-loop';
import { updateStockQuotes } from './tv-loop';

on('quotes:heard', () => {
  updateAssetPrices();
  refreshLiveFigures();
  emit('quotes');
});
on('quotes:edited', () => {
  void updateStockQuotes();
  updateSlowData(true);
});
// This handler runs before those of the pages, so that the pages get figures at the new exchange rates.
on('fx:changed', () => {
  updateAssetPrices();
  refreshLiveFigures();
  // Closed days may still lack an exchange rate that is available now.
  ignoreFailure(updatePastExchangeRates());
});
// Today's income is known only after the days before have been closed.
on('days:closed', () => refreshLiveFigures());
// Whether today's change has to wait for an exchange rate depends on the display currency.
on('money:chosen', () => {
  refreshLiveFigures({ noView: true });
  redrawCurrentPage();
});
on('days:corrected', () => {
  refreshLiveFigures({ noView: true });
  redrawCurrentPage();
});
// Some exchange rates of past days are estimated from exchanger quotes of nearby days. Other devices and newly closed
// days can bring more quotes, so the estimates are updated.
for (const told of ['days:closed', 'days:corrected', 'data:changed'] as const)
  on(told, () => ignoreFailure(updatePastExchangeRates()));
// A new asset may be quoted in a currency that wasn't needed before.
on('data:changed', () => ignoreFailure(refreshExchangeRates()));
// Today's chart of the newly opened portfolio needs hourly candles.
on('portfolio:changed', () => ignoreFailure(series.ensureHourly()));
on('look:changed', () => {
  redrawApp();
  // A newly chosen animated theme needs the live view to show the market's mood.
  refreshLiveFigures();
});

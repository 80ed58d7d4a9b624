/**
 * What the app does when its events are sent. Handlers of the same event run in the order in which they are registered
 * here.
 */
import { QZ } from '../../foundation/qz';
import { ignoreFailure } from '../../foundation/time/waiting';
import { series } from '../../market/series';
import { redrawApp } from '../frame/redraw';
import { rerender } from '../pages/navigation';
import { refreshFx } from '../rates/fx-rates';
import { mapPrices } from './map-prices';
import { refreshLive } from './refresh-live';
import { updatePastExchangeRates, slowTick } from './slow-loop';
import { tvTick } from './tv-loop';

QZ.on('quotes:heard', () => {
  mapPrices();
  refreshLive();
  QZ.emit('quotes');
});
QZ.on('quotes:edited', () => {
  void tvTick();
  slowTick(true);
});
// This handler runs before those of pages, so that pages find figures at the new exchange rates.
QZ.on('fx:changed', () => {
  mapPrices();
  refreshLive();
  // Closed days may lack these exchange rates.
  ignoreFailure(updatePastExchangeRates());
});
// Today's income is known only after the days before have been closed.
QZ.on('days:closed', () => refreshLive());
// Whether today's change has to wait for an exchange rate depends on the display currency.
QZ.on('money:chosen', () => {
  refreshLive({ noView: true });
  rerender();
});
QZ.on('days:corrected', () => {
  refreshLive({ noView: true });
  rerender();
});
// Exchange rates of neighbouring days depend on exchangers' quotes, and other devices or newly closed days may bring
// more of them.
for (const told of ['days:closed', 'days:corrected', 'data:changed'] as const)
  QZ.on(told, () => ignoreFailure(updatePastExchangeRates()));
// A new asset may be quoted in a currency that wasn't needed before.
QZ.on('data:changed', () => ignoreFailure(refreshFx()));
// Today's chart of the newly opened portfolio needs hourly candles.
QZ.on('portfolio:changed', () => ignoreFailure(series.ensureHourly()));
QZ.on('look:changed', () => {
  redrawApp();
  // A newly chosen animated theme needs the live view to show the market's mood.
  refreshLive();
});

/** What the rooms below announce, and what comes of it, each time in this order. */
import { QZ } from '../../foundation/qz';
import { ignoreFailure } from '../../foundation/time/waiting';
import { series } from '../../market/series';
import { redrawAll } from '../frame/redraw';
import { rerender } from '../pages/navigation';
import { refreshFx } from '../rates/fx-rates';
import { mapPrices } from './map-prices';
import { refreshLive } from './refresh-live';
import { updatePastRates, slowTick } from './slow-loop';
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
// It hears this before any page does, so a page finds the figures at the new rates.
QZ.on('fx:changed', () => {
  mapPrices();
  refreshLive();
  // Closed days have waited for them.
  ignoreFailure(updatePastRates());
});
// Only now today's income is known.
QZ.on('days:closed', () => refreshLive());
// Whether today's change still waits for a rate hangs on the money that it is shown in.
QZ.on('money:chosen', () => {
  refreshLive({ noView: true });
  rerender();
});
QZ.on('days:corrected', () => {
  refreshLive({ noView: true });
  rerender();
});
// What another device or day tells of the exchangers counts for the days around it, and so does what they said while days were closed.
for (const told of ['days:closed', 'days:corrected', 'data:changed'] as const)
  QZ.on(told, () => ignoreFailure(updatePastRates()));
// An asset may be in money that wasn't counted in so far.
QZ.on('data:changed', () => ignoreFailure(refreshFx()));
// As at a start: today's line is drawn by the hours of what it holds.
QZ.on('portfolio:changed', () => ignoreFailure(series.ensureHourly()));
QZ.on('look:changed', () => {
  redrawAll();
  // A new living theme gets its mood at once.
  refreshLive();
});

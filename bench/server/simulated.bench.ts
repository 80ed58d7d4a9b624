/** The time to generate a day of minute candles for the simulated market. */
import { PriceGenerator } from '../../server/simulated/price-generator';
import { MINUTE } from '../../src/foundation/time/durations';
import { measure } from '../measure';

const start = Date.UTC(2026, 5, 1);
let day = 0;

await measure(
  'simulated market: a day of minute candles',
  () => {
    const path = new PriceGenerator('BTC', { price: 90_000, swing: 0.03 });
    const from = start + (day++ % 300) * 1440 * MINUTE;
    for (let i = 0; i < 1440; i++) path.bar(from + i * MINUTE, from + (i + 1) * MINUTE);
  },
  { limit: 200 },
);

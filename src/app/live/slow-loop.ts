/** Once a minute, fetches data that changes more slowly than prices. */
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { ignoreFailure } from '../../foundation/time/waiting';
import { series } from '../../market/series';
import { waitUntilAutomaticDiaryEditsAllowed } from '../automatic-edits';
import { redrawCurrentPage } from '../pages/navigation';
import { refreshOfficialDollarRate } from '../quotes/refresh-official-dollar-rate';
import { backfillExchangeRates } from '../rates/fx-history';
import { refreshExchangeRates } from '../rates/fx-rates';
import { adjustExchangerQuotesToMidnightRates } from '../rates/exchanger-quotes';
import { saveDiaryLater } from '../save';
import { listMarketKeysToPoll } from './market-keys';
import { refreshLiveFigures } from './refresh-live';
import { fetchSparklines } from './sparklines';
import { fetch24HourChanges } from './tickers';
import { toast } from '../../foundation/ui/toasts';

const INTERVAL = 60_000;
/**
 * How long the first run waits before it fetches the sparklines, in milliseconds. Until then, the first screen has the
 * network to itself.
 */
const FIRST_SPARKLINES_DELAY = Number((globalThis as { QZ_SPARK_DELAY?: unknown }).QZ_SPARK_DELAY ?? 9000);
const RUNS_PER_SPARKLINES = 5;
const RUNS_PER_STAKING_RATES = 180;

let timer: ReturnType<typeof setInterval> | undefined;
let runCount = 0;

export async function updatePastExchangeRates(): Promise<void> {
  await waitUntilAutomaticDiaryEditsAllowed();
  await adjustExchangerQuotesToMidnightRates();
  await backfillExchangeRates();
}

async function updateStakingRates(): Promise<void> {
  await waitUntilAutomaticDiaryEditsAllowed();
  if (!(await QZ.staking?.refreshRates())) return;
  saveDiaryLater();
  refreshLiveFigures();
  redrawCurrentPage();
  toast(T('Ставка стейкинга изменилась'));
}

function runLater(ms: number, work: () => Promise<unknown>): void {
  setTimeout(() => ignoreFailure(work()), ms);
}

/**
 * Fetches the 24-hour changes of prices and the exchange rates. Also updates the sparklines every 5 minutes and the
 * staking rates every 3 hours, or both at once with `isFirst`.
 */
export function updateSlowData(isFirst = false): void {
  const keys = listMarketKeysToPoll();
  ignoreFailure(fetch24HourChanges(keys));
  if (isFirst || runCount % RUNS_PER_SPARKLINES === 0)
    runLater(isFirst ? FIRST_SPARKLINES_DELAY : 0, () => fetchSparklines(keys));
  if (!isFirst) ignoreFailure(series.ensureHourly());
  for (const work of [refreshExchangeRates, updatePastExchangeRates, refreshOfficialDollarRate]) ignoreFailure(work());
  if (isFirst || runCount % RUNS_PER_STAKING_RATES === 0) ignoreFailure(updateStakingRates());
}

export function startSlowDataLoop(): void {
  clearInterval(timer);
  timer = setInterval(() => {
    runCount += 1;
    updateSlowData();
  }, INTERVAL);
  updateSlowData(true);
}

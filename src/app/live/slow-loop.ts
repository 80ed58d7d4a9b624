/** Once a minute, fetches data that changes more slowly than prices. */
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { ignoreFailure } from '../../foundation/time/waiting';
import { series } from '../../market/series';
import { waitUntilAutomaticDiaryEditsAllowed } from '../automatic-edits';
import { rerender } from '../pages/navigation';
import { refreshCbr } from '../quotes/refresh-official-dollar-rate';
import { backfillFx } from '../rates/fx-history';
import { refreshFx } from '../rates/fx-rates';
import { adjustExchangerQuotesToMidnightRates } from '../rates/exchanger-quotes';
import { save } from '../save';
import { symbolsToPoll } from './market-keys';
import { refreshLive } from './refresh-live';
import { fetchSparklines } from './sparklines';
import { pull24 } from './tickers';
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
  await backfillFx();
}

async function updateStakingRates(): Promise<void> {
  await waitUntilAutomaticDiaryEditsAllowed();
  if (!(await QZ.staking?.refreshRates())) return;
  save();
  refreshLive();
  rerender();
  toast(T('Ставка стейкинга изменилась'));
}

function runLater(ms: number, work: () => Promise<unknown>): void {
  setTimeout(() => ignoreFailure(work()), ms);
}

/**
 * Fetches the 24-hour changes of prices and the exchange rates. Also updates the sparklines every 5 minutes and the
 * staking rates every 3 hours, or both at once with `isFirst`.
 */
export function slowTick(isFirst = false): void {
  const keys = symbolsToPoll();
  ignoreFailure(pull24(keys));
  if (isFirst || runCount % RUNS_PER_SPARKLINES === 0)
    runLater(isFirst ? FIRST_SPARKLINES_DELAY : 0, () => fetchSparklines(keys));
  if (!isFirst) ignoreFailure(series.ensureHourly());
  for (const work of [refreshFx, updatePastExchangeRates, refreshCbr]) ignoreFailure(work());
  if (isFirst || runCount % RUNS_PER_STAKING_RATES === 0) ignoreFailure(updateStakingRates());
}

export function startMinuteUpdateLoop(): void {
  clearInterval(timer);
  timer = setInterval(() => {
    runCount += 1;
    slowTick();
  }, INTERVAL);
  slowTick(true);
}

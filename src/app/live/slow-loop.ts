/** Once a minute, fetches data that changes more slowly than prices. */
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { ignoreFailure } from '../../foundation/time/waiting';
import { series } from '../../market/series';
import { whenAutomaticWorkAllowed } from '../automatic-work';
import { rerender } from '../pages/navigation';
import { refreshCbr } from '../quotes/refresh-dollar';
import { backfillFx } from '../rates/fx-history';
import { refreshFx } from '../rates/fx-rates';
import { adjustQuotesToMidnight } from '../rates/exchanger-quotes';
import { save } from '../save';
import { symbolsToPoll } from './market-keys';
import { refreshLive } from './refresh-live';
import { fetchSparklines } from './sparklines';
import { pull24 } from './tickers';
import { toast } from '../../foundation/ui/toasts';

const EVERY = 60_000;
/** The first run delays the sparklines, to leave the network to the first screen. */
const FIRST_CHARTS = Number((globalThis as { QZ_SPARK_DELAY?: unknown }).QZ_SPARK_DELAY ?? 9000);
const CHART_TURNS = 5;
const STAKING_TURNS = 180;

let timer: ReturnType<typeof setInterval> | undefined;
let turns = 0;

export async function updatePastRates(): Promise<void> {
  await whenAutomaticWorkAllowed();
  await adjustQuotesToMidnight();
  await backfillFx();
}

async function refreshStakes(): Promise<void> {
  await whenAutomaticWorkAllowed();
  if (!(await QZ.staking?.refreshRates())) return;
  save();
  refreshLive();
  rerender();
  toast(T('Ставка стейкинга изменилась'));
}

function later(ms: number, work: () => Promise<unknown>): void {
  setTimeout(() => ignoreFailure(work()), ms);
}

/** Runs the slow loop once. */
export function slowTick(isFirst = false): void {
  const keys = symbolsToPoll();
  ignoreFailure(pull24(keys));
  if (isFirst || turns % CHART_TURNS === 0) later(isFirst ? FIRST_CHARTS : 0, () => fetchSparklines(keys));
  if (!isFirst) ignoreFailure(series.ensureHourly());
  for (const work of [refreshFx, updatePastRates, refreshCbr]) ignoreFailure(work());
  if (isFirst || turns % STAKING_TURNS === 0) ignoreFailure(refreshStakes());
}

export function startSlowLoop(): void {
  clearInterval(timer);
  timer = setInterval(() => {
    turns += 1;
    slowTick();
  }, EVERY);
  slowTick(true);
}

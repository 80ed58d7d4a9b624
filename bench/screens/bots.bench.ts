/**
 * The time to choose a strategy for the liquidation bot, compared with plain loops over the same candles. Also the time
 * per frame of a fast chart replay with many executed orders.
 */
import { deepStrictEqual } from 'node:assert';
import type { Namespace } from '../../src/foundation/qz';
import type { Candle } from '../../src/market/types';
import { runBacktest } from '../../src/trading/liqbot/engine/backtest';
import { listStrategiesToTest, RISK_LEVELS } from '../../src/trading/liqbot/engine/strategies';
import { findBestStrategy } from '../../src/trading/liqbot/engine/optimize';
import { getLastMedian, measure, reportTimes } from '../measure';
import { runInBuiltPage } from '../built-page';

declare const QZ: Required<Namespace>;

const CANDLES = 30_000;
const STRATEGIES = 3456;
const FILLS = 200;
const FRAME_MS = 1000 / 60;

let price = 30_000;
const candles = Array.from({ length: CANDLES }, (_, i): Candle => {
  const o = price;
  const c = (price *= 1 + Math.sin(i * i) / 1000);
  return { t: i * 60_000, o, h: Math.max(o, c) * 1.0003, l: Math.min(o, c) * 0.9997, c, v: 1 };
});
const liquidations = candles.map((_, i) => ({ l: 1e6 * Math.sin(i * 1.7) ** 8, s: 1e6 * Math.sin(i * i * 0.3) ** 8 }));
const base = { dep: 1000, fee: 0.01 };

function plainPasses(): number {
  let reached = 0;
  for (let pass = 0; pass < STRATEGIES; pass++)
    for (const { h, l } of candles) if (l <= pass || h >= 1e6 - pass) reached++;
  return reached;
}

await measure(`${STRATEGIES} passes over the highs and lows of ${CANDLES} candles`, plainPasses);
const limitHere = 2 * getLastMedian();
for (const risk of ['defensive', 'neutral', 'aggressive'])
  await measure(
    `a pick among ${STRATEGIES} strategies, ${risk}`,
    () => findBestStrategy(candles, liquidations, risk, base),
    {
      limitHere,
    },
  );

const fitting = listStrategiesToTest(liquidations, 'neutral')
  .map((strategy) => runBacktest(candles, liquidations, { ...base, ...strategy }).stats)
  .filter(({ n, maxDd }) => n >= 10 && maxDd <= RISK_LEVELS.neutral.maxDd);
deepStrictEqual(
  findBestStrategy(candles, liquidations, 'neutral', base).res?.stats,
  fitting.toSorted((a, b) => b.ret - a.ret)[0],
);

/**
 * Runs in the page: starts the replay of a full-screen chart with `fills` executed demo orders, two on each of the last
 * candles.
 */
async function startReplay(fills: number): Promise<void> {
  const { AssetChart, fullscreenChart } = QZ.vc;
  if (!AssetChart || !fullscreenChart) throw new Error('no charts');
  QZ.app.paused = true;
  const { widget } = fullscreenChart(
    'BTC',
    (body) => new AssetChart(body, { sym: 'BTCUSDT', tf: '5m', fullscreen: true }),
  );
  await widget.loaded;
  widget.replayAt(widget.chart.points().at(-150)?.t ?? 0);
  const account = widget.tradeAccount();
  account.fund(1e6);
  for (const { t, c } of widget.chart.points().slice(-fills / 2))
    for (const side of ['buy', 'sell'] as const)
      account.place({ key: widget.paperKey(), side, type: 'market', qty: 0.01, mkt: c, t });
  Object.assign(widget.replay ?? {}, { speed: 100 });
  widget.replayAction('play');
}

await runInBuiltPage(async (open) => {
  const page = await open();
  await page.waitForSelector('#splash', { state: 'detached' });
  await page.evaluate(startReplay, FILLS);
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  const now = async (): Promise<[worked: number, painted: number]> => {
    const { metrics } = await session.send('Performance.getMetrics');
    return [1000 * (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? NaN), await page.evaluate('painted')];
  };
  await page.evaluate(`painted = 0; QZ.vc.lastChart.chart.frameHooks.push(() => painted++)`);
  await page.waitForTimeout(1000);

  // The main thread's work is divided by the number of painted frames, because the work for one frame must fit into the
  // time of one frame.
  const times: number[] = [];
  for (let run = 0; run < 7; run++) {
    const [worked, painted] = await now();
    await page.waitForTimeout(1000);
    const after = await now();
    times.push((after[0] - worked) / (after[1] - painted));
  }
  reportTimes(`a frame of a replay at 100 ms a bar with ${FILLS} fills`, times, { limit: FRAME_MS });
});

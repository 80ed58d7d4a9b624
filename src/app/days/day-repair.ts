/** Corrects the prices of closed days when the hours behind them come later. */
import { onExchange } from '../../diary/days/exchange-holdings';
import { engine } from '../../diary/engine';
import type { Asset, Day, Diary } from '../../diary/types';
import { QZ } from '../../foundation/qz';
import { store } from '../../foundation/store';
import { series } from '../../market/series';
import type { MarketKey } from '../../market/types';
import { save } from '../save';
import { closesInOtherUnits, shareCloses } from './share-closes';

let filling = false;

function keyOf(asset: Asset | null): MarketKey | null {
  return asset && onExchange(asset) ? engine.mk(asset) : null;
}

function show(): void {
  save();
  QZ.emit('days:corrected');
}

/** A market whose hours aren't all there yet waits; a coin that nobody lists any more holds up no other. */
function readyMarkets(): Set<MarketKey> {
  const keys = series
    .marketAssets()
    .map(keyOf)
    .filter((key) => key !== null);
  return new Set(keys.filter((key) => series.hourlyReady(key)));
}

/** Closes that waited for an hour that has come by now. Their days wait no longer. */
function arrived(doc: Diary, keys: ReadonlyMap<string, MarketKey | null>): Map<Day, ReadonlySet<string>> {
  const closes = new Map<Day, ReadonlySet<string>>();
  for (const day of doc.days) {
    const { d, awaits } = day;
    const come = new Set(
      awaits?.filter((id) => {
        const key = keys.get(id);
        return key ? series.hasDay(key, d) : !engine.isTv(engine.asset(id));
      }),
    );
    if (!awaits || come.size === 0) continue;
    store.knowDays();
    closes.set(d, come);
    day.awaits = awaits.filter((id) => !come.has(id));
    if (day.awaits.length === 0) delete day.awaits;
  }
  return closes;
}

/**
 * Corrects closes that were taken before the last hours of their day had come, and every day once for each
 * portfolio and whenever hours of closed days have come.
 */
export function repairDays(): void {
  const doc = engine.get();
  if (!doc) return;
  const keys = new Map(doc.assets.map((asset) => [asset.id, keyOf(asset)]));
  const ready = series.healed || !doc.settings.repair150 ? readyMarkets() : new Set();
  if (ready.size > 0) {
    series.healed = false;
    doc.settings.repair150 = true;
  }
  const late = arrived(doc, keys);
  if (ready.size + late.size === 0) return;
  const changed = engine.reprice((id: string, day: Day) => {
    const key = keys.get(id);
    return key && (ready.has(key) || late.get(day)?.has(id)) ? series.dayClose(key, day) : null;
  });
  if (changed > 0) show();
}

async function fillCoins(doc: Diary): Promise<number> {
  if (engine.pricelessDays().length === 0) return 0;
  await series.ensureHourly().catch(() => {});
  if (engine.get() !== doc) return 0;
  return engine.fillPrices((id: string, day: Day) => {
    const key = keyOf(engine.asset(id));
    return key ? series.dayClose(key, day) : null;
  });
}

async function fillShares(doc: Diary): Promise<number> {
  const closeOf = engine.get() === doc ? await shareCloses(engine.pricelessShares()) : null;
  return closeOf && engine.get() === doc ? engine.fillPrices(closeOf, engine.pricelessShares()) : 0;
}

async function mendSplitShares(doc: Diary): Promise<number> {
  const wrong = engine.get() === doc ? await closesInOtherUnits() : null;
  return wrong && engine.get() === doc ? engine.fillPrices(wrong.closeOf, wrong.closes) : 0;
}

/** Closed days lack prices: an operation was dated back into them, or nobody saw a share's. Answers how many were found. */
export async function fillDayPrices(): Promise<number> {
  const doc = engine.get();
  if (!doc || filling) return 0;
  filling = true;
  let filled = 0;
  try {
    for (const fill of [fillCoins, fillShares, mendSplitShares]) {
      const found = await fill(doc);
      if (found > 0) show();
      filled += found;
    }
  } finally {
    filling = false;
  }
  return filled;
}

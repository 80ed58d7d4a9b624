/** The rebalancing bot's settings: first made from the open portfolio, then kept in the diary's settings. */
import { engine } from '../../diary/engine';
import { clamp, round } from '../../foundation/helpers';
import { T } from '../../foundation/i18n';
import { sum } from '../../foundation/lists';
import { addDays, isCalendarDay, dayNow } from '../../foundation/time/days';
import { isRecord, listOr, recordOr, textOr } from '../../foundation/untrusted';
import { AVERAGE, DEFAULT_EXCHANGE } from '../../market/exchanges/exchanges';
import { amountOf, amountOr, wordOf } from '../bot-forms/stored';
import { takingPart } from './simulate';
import { timeframeOf } from './timeframes';
import type { Category, RebalanceSettings, Weighted } from './types';

/**
 * The part of the settings that a portfolio can supply; `conf` adds the other fields itself.
 */
type Plan = Pick<RebalanceSettings, 'cats' | 'fund'>;

/**
 * Each pair is the lowest and highest value that `conf` lets through, so a stored fee of 7 becomes
 * 5.
 */
export const LIMITS = { threshold: [0.1, 500], capital: [10, 1e9], fee: [0, 5] } as const;
/**
 * With a target of 0.5, 5 points allow a share up to 0.55, and 20 percent of the target up to 0.6.
 */
export const USUAL_THRESHOLD = { pp: 5, rel: 20 } as const;

export const tickerOf = (sym: string): string => sym.replace(/USDT$/, '');
export const weighted = (ticker: string, w: number): Weighted => ({ sym: `${ticker}USDT`, ticker, w });

/** Pairs that are spelt as the server's history spells them, weighed by their value in per cent. */
function assetsOf(category: string): Weighted[] {
  const held = Object.entries(engine.allocNow()[category]?.a ?? {}).flatMap(([id, units]) => {
    const asset = engine.asset(id);
    // Written as a negation, the units test also rejects NaN.
    if (asset?.kind !== 'market' || !asset.sym || engine.isStable(asset) || !(units > 0)) return [];
    // An asset without a source counts as one from the default exchange.
    if (![DEFAULT_EXCHANGE, AVERAGE].includes(asset.source || DEFAULT_EXCHANGE)) return [];
    // The minimum keeps the total above zero when prices are unknown: two such assets get 50 each
    // instead of NaN.
    return { sym: asset.sym, ticker: asset.ticker, w: Math.max(0.0001, units * (engine.lastPrice(id) ?? 0)) };
  });
  const total = sum(held, ({ w }) => w);
  // Rounded weights may not total 100, as with three times 33.3. The simulation divides by their
  // sum, so only their ratio matters.
  return held.map((entry) => ({ ...entry, w: round((entry.w / total) * 100, 1) }));
}

/**
 * The targets total 0.85, which leaves the 0.15 that `fromPortfolio` gives the fund.
 */
function example(): Category[] {
  return [
    { name: T('Биткоин'), target: 0.5, assets: [weighted('BTC', 100)] },
    { name: T('Эфир'), target: 0.2, assets: [weighted('ETH', 100)] },
    { name: T('Альткоины'), target: 0.15, assets: [weighted('SOL', 50), weighted('XRP', 50)] },
  ];
}

/** A portfolio with nothing to rebalance gets an example. */
export function fromPortfolio(): Plan {
  const all = engine.get()?.categories ?? [];
  // Every fund is kept out of the categories, but only the last one supplies the name and target.
  const funds = all.filter(({ name, fund }) => fund || name === engine.fundName());
  const fund = funds.at(-1);
  const name = fund?.name ?? T('Валютный фонд');
  const cats = all
    .filter((category) => !funds.includes(category))
    .map(({ name, plan }) => ({ name, target: plan || 0, assets: assetsOf(name) }))
    .filter(({ target, assets }) => target !== 0 || assets.length > 0);
  if (takingPart(cats).length === 0) return { cats: example(), fund: { name, target: 0.15 } };
  // An existing fund without a plan gets 0. Without a fund, targets of 0.5 and 0.3 leave it 0.2.
  return { cats, fund: { name, target: fund ? fund.plan || 0 : rest(cats) } };
}

/**
 * Targets that total more than 1 leave 0, not a negative share.
 */
const rest = (cats: readonly Category[]): number => Math.max(0, 1 - sum(cats, ({ target }) => target));
const records = (stored: unknown): Record<string, unknown>[] => listOr(stored).filter(isRecord);

/**
 * Rebuilds the plan from data of unknown shape. Entries without a name or pair are dropped, but a
 * category without assets stays.
 */
function soundPlan(stored: Record<string, unknown>): Plan {
  const cats = records(stored['cats'])
    .filter(({ name }) => textOr(name))
    .map(({ name, target, assets }) => ({
      name: textOr(name),
      target: Math.min(1, amountOr(target, 0)),
      assets: records(assets)
        .map(({ sym, ticker, w }) => ({
          sym: textOr(sym),
          ticker: textOr(ticker) || tickerOf(textOr(sym)),
          w: amountOf(w),
        }))
        .filter(({ sym, w }) => sym && w >= 0),
    }));
  const { name, target } = recordOr(stored['fund']);
  return {
    cats,
    fund: { name: textOr(name) || T('Валютный фонд'), target: Math.min(1, amountOr(target, rest(cats))) },
  };
}

/** The stored record itself, made or repaired. Its lists are new at each call: change them at once, or ask again. */
export function conf(): RebalanceSettings {
  const all = engine.get()?.settings;
  const found = all?.['bot'];
  // Without a list of categories the whole stored record is replaced, including its other fields.
  const stored: Record<string, unknown> = isRecord(found) && Array.isArray(found['cats']) ? found : fromPortfolio();
  // The record is attached before it is filled, so the repairs below also reach the diary's
  // settings.
  if (all) all['bot'] = stored;

  const { from, to, years } = stored;
  const within = (name: keyof typeof LIMITS, usual: number): number =>
    clamp(amountOr(stored[name], usual), LIMITS[name][0], LIMITS[name][1]);
  const tf = timeframeOf(stored['tf']);
  const mode = wordOf(stored['mode'], ['rel'], 'pp');
  // Writing into `stored` keeps fields that aren't named here, such as `years`. Daily candles
  // don't allow "bar", which would equal "D". Without a valid `from` or `years`, the period starts
  // 730 days ago.
  return Object.assign(stored, soundPlan(stored), {
    threshold: within('threshold', USUAL_THRESHOLD[mode]),
    mode,
    freq: wordOf(stored['freq'], tf === '1D' ? ['W', 'M'] : ['bar', 'W', 'M'], 'D'),
    fee: within('fee', 0.1),
    capital: within('capital', 10_000),
    tf,
    from: isCalendarDay(from) ? from : addDays(dayNow(), -Math.round(365 * Math.min(100, amountOf(years) || 2))),
    to: isCalendarDay(to) ? to : '',
  });
}

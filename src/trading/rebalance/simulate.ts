/** Simulates a portfolio whose categories are kept at their target weights, with past closing prices. */
import { sum } from '../../foundation/lists';
import { addDays, parseIsoDay } from '../../foundation/time/days';
import { mapClosingPricesByStep, getStepDay, getStepTime } from './simulation-steps';
import type {
  RebalanceCategory,
  ClosingPricesByPair,
  ValueHistory,
  Simulation,
  SimulationStep,
  RebalanceStrategy,
  RebalanceTrade,
} from './types';

/** The simulation leaves out trades of this amount or less, in dollars. */
const MIN_TRADE = 0.01;
/** Rebalancing skips a purchase for a category if its amount would be this or less, in dollars. */
const MIN_PURCHASE = 1;

/** The units of a coin that one category holds. A coin that is in two categories has two holdings. */
interface Holding {
  sym: string;
  cat: string;
  /** The coin's part of its category, as a fraction. */
  weight: number;
  closes: ReadonlyMap<SimulationStep, number>;
  units: number;
}

interface SimulatedCategory {
  name: string;
  target: number;
  holdings: Holding[];
}

export function filterCategoriesWithTargetAndAssets(cats: readonly RebalanceCategory[]): RebalanceCategory[] {
  return cats.filter(({ target, assets }) => target > 0 && assets.length > 0);
}

/**
 * Returns the candle, day, week or month to which a step belongs, depending on `freq`. The simulation checks the
 * portfolio whenever this value changes.
 */
function getCheckPeriod(step: SimulationStep, freq: RebalanceStrategy['freq']): SimulationStep {
  if (freq === 'bar') return step;
  const day = getStepDay(step);
  if (freq === 'W') return addDays(day, -((parseIsoDay(day).getDay() + 6) % 7));
  return freq === 'M' ? day.slice(0, 7) : day;
}

class SimulatedPortfolio {
  fees = 0;
  readonly trades: RebalanceTrade[] = [];

  constructor(
    readonly categories: readonly SimulatedCategory[],
    public cash: number,
    private readonly feeRate: number,
    public step: SimulationStep,
  ) {}

  private getPrice({ closes }: Holding): number {
    return closes.get(this.step) ?? 0;
  }

  getValue(holdings: readonly Holding[]): number {
    return sum(holdings, (holding) => holding.units * this.getPrice(holding));
  }

  getTotalValue(): number {
    return this.cash + sum(this.categories, ({ holdings }) => this.getValue(holdings));
  }

  private trade(side: RebalanceTrade['side'], holding: Holding, amount: number): void {
    const price = this.getPrice(holding);
    if (!(price > 0 && amount > MIN_TRADE)) return;
    const sold = Math.min(holding.units, amount / price);
    const usd = side === 'buy' ? amount : sold * price;
    const fee = usd * this.feeRate;
    holding.units += side === 'buy' ? (usd - fee) / price : -sold;
    this.cash += side === 'buy' ? -usd : usd - fee;
    this.fees += fee;
    this.trades.push({
      t: getStepTime(this.step),
      d: getStepDay(this.step),
      side,
      sym: holding.sym,
      cat: holding.cat,
      usd,
      price,
    });
  }

  buy({ holdings }: SimulatedCategory, amount: number): void {
    for (const holding of holdings) this.trade('buy', holding, amount * holding.weight);
  }

  sell({ holdings }: SimulatedCategory, amount: number): void {
    const value = this.getValue(holdings);
    for (const holding of holdings) this.trade('sell', holding, (amount * this.getValue([holding])) / value);
  }
}

/**
 * Sells from categories that are above their target by more than the threshold. Then buys for categories that are below
 * their target by more than the threshold, beginning with the one furthest below. Purchases never reduce the cash fund
 * below its own target.
 */
function rebalanceCategories(portfolio: SimulatedPortfolio, { threshold, mode, fund }: RebalanceStrategy): void {
  const allowedDeviation = Math.max(0, threshold / 100);
  const measureDeviations = (total: number) =>
    portfolio.categories.map((category) => {
      const value = portfolio.getValue(category.holdings);
      const deviation = mode === 'rel' ? value / total / category.target - 1 : value / total - category.target;
      return { basket: category, off: deviation, over: value - category.target * total };
    });

  for (const { basket: category, off: deviation, over: excess } of measureDeviations(portfolio.getTotalValue()))
    if (deviation > allowedDeviation) portfolio.sell(category, excess);

  const total = portfolio.getTotalValue();
  const reserve = Math.max(0, fund?.target ?? 0) * total;
  const categoriesToBuy = measureDeviations(total).filter(({ off: deviation }) => deviation < -allowedDeviation);
  for (const { basket: category, over: excess } of categoriesToBuy.toSorted((a, b) => a.off - b.off)) {
    const amount = Math.min(-excess, portfolio.cash - reserve);
    if (amount > MIN_PURCHASE) portfolio.buy(category, amount);
  }
}

/**
 * Simulates the strategy over all steps. `hold` in the result is the value of the same portfolio without rebalancing.
 */
export function simulateRebalancing(
  strategy: RebalanceStrategy,
  closes: ClosingPricesByPair,
  steps: readonly SimulationStep[],
): Simulation {
  const [first = 0] = steps;
  const capital = strategy.capital || 10_000;
  const categories = filterCategoriesWithTargetAndAssets(strategy.cats).map(({ name, target, assets }) => {
    const weights = sum(assets, ({ w }) => w) || 1;
    const holdings = assets.map(({ sym, w }) => {
      return {
        sym,
        cat: name,
        weight: w / weights,
        closes: mapClosingPricesByStep(closes[sym], typeof first === 'string'),
        units: 0,
      };
    });
    return { name, target, holdings };
  });

  const portfolio = new SimulatedPortfolio(categories, capital, Math.max(0, strategy.fee / 100), first);
  for (const category of categories) portfolio.buy(category, capital * category.target);
  for (const trade of portfolio.trades) trade.start = true;
  const initialHoldings = categories.flatMap(({ holdings }) => holdings.map((holding) => ({ ...holding })));
  const firstCash = portfolio.cash;

  const equity: ValueHistory = [];
  const hold: ValueHistory = [];
  let checkPeriod = getCheckPeriod(first, strategy.freq);
  for (const step of steps) {
    const before = checkPeriod;
    portfolio.step = step;
    checkPeriod = getCheckPeriod(step, strategy.freq);
    if (checkPeriod !== before) rebalanceCategories(portfolio, strategy);
    const time = getStepTime(step);
    equity.push([time, portfolio.getTotalValue()]);
    hold.push([time, firstCash + portfolio.getValue(initialHoldings)]);
  }

  const final = portfolio.getTotalValue();
  const alloc: Simulation['alloc'] = Object.create(null);
  for (const { name, holdings } of categories) alloc[name] = portfolio.getValue(holdings) / final;
  if (strategy.fund) alloc[strategy.fund.name] = portfolio.cash / final;
  const { trades, fees } = portfolio;
  return { equity, hold, trades, fees, final, holdFinal: hold.at(-1)?.[1] ?? final, alloc, capital };
}

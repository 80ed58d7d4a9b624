/** Finds the first figure in which the app and the truth differ. */
import type { Device } from '../device/device';
import type { TrueDay } from '../truth/ledger';
import type { Held } from './waiting';

export interface Difference {
  day: string;
  figure: string;
  app: unknown;
  truth: unknown;
}

type Engine = NonNullable<Device['app']['QZ']['engine']>;
type View = Pick<ReturnType<Engine['views']>[number], 'a' | 'usd' | 'flow' | 'pnl' | 'fx'>;

/** Of a price: exchanges stand a little apart, so their average is no single one's price. */
const SAME = 0.0015;

class Comparison {
  first: Difference | null = null;

  constructor(private readonly day: string) {}

  /** `scale`: what the figure is a part of, where it may be near nothing itself. */
  figure(figure: string, app: number | null | undefined, truth: number, scale = Math.abs(truth), same = SAME): void {
    if (Math.abs((app ?? 0) - truth) <= same * scale + 1e-9 || this.first) return;
    this.first = { day: this.day, figure, app, truth };
  }
}

function holdings(found: Comparison, view: View, { units, prices }: TrueDay): void {
  for (const [asset, held] of Object.entries(units)) {
    const told = view.a?.[asset];
    found.figure(`units of ${asset}`, told?.q, held, Math.abs(held) + 1, 1e-6);
    if (Math.abs(held) > 1e-6) found.figure(`price of ${asset}`, told?.p, prices[asset] ?? 0);
  }
}

/** Closed days, then today. A day that isn't closed counts with the next one. */
export function firstDifference(
  engine: Engine,
  live: View | null,
  days: readonly TrueDay[],
  held: Held,
): Difference | null {
  const views = new Map<string, View | null>(engine.views().map((view) => [view.d, view]));
  const today = days.at(-1)?.day ?? '';
  views.set(today, live);
  let before: TrueDay | null = null;
  let money = 0;
  for (const day of days) {
    const view = views.get(day.day);
    if (before) money += day.money;
    if (!view) {
      if (held(57) || day.day === today)
        return { day: day.day, figure: 'the day itself', app: 'missing', truth: 'known' };
      continue;
    }
    const found = new Comparison(day.day);
    const scale = Math.max(day.worth, before?.worth ?? 0, Math.abs(money));
    holdings(found, view, day);
    found.figure('worth', view.usd, day.worth);
    if (held(57)) found.figure('roubles for a dollar', view.fx, day.roubles);
    if (before) {
      found.figure('money brought in', view.flow, money, scale);
      found.figure('income', view.pnl, day.worth - before.worth - money, scale);
    }
    if (found.first) return found.first;
    before = day;
    money = 0;
  }
  return null;
}

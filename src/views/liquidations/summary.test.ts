import { afterEach, expect, test, vi } from 'vitest';
import { engine } from '../../diary/engine';
import { createDiary } from '../../diary/fixture';
import { DAY } from '../../foundation/time/durations';
import type { LiquidationPageFilter } from '../../market/liquidations/filter';
import { renderLiquidationSummaryCard } from './summary';

afterEach(() => void vi.useRealTimers());

const ANY: LiquidationPageFilter = {
  ex: [],
  side: 'all',
  h: 'all',
  size: 50,
  sym: '',
  min: 0,
  from: '',
  to: '',
  chart: '720',
};

test.each<[Partial<LiquidationPageFilter>, days: number, string]>([
  [{ min: 0 }, 400, 'Ликвидировано за всё время'],
  [{ min: 1e6 }, 400, 'Ликвидировано с 10 марта 2026 по сегодня'],
  [{ min: 1e6 }, 30, 'Ликвидировано за всё время'],
  [{ min: 1e6, from: '2026-01-01', to: '2026-05-01' }, 400, 'Ликвидировано с 10 марта 2026 по 1 мая 2026'],
  [{ min: 1e6, from: '2026-04-01' }, 400, 'Ликвидировано с 1 апреля 2026 по сегодня'],
  [{ min: 1e6, to: '2026-02-01' }, 400, 'Нет данных'],
])(
  'liquidations of a size are counted from the day since which single ones are stored: %j, %i days',
  (own, days, text) => {
    vi.useFakeTimers({ now: Date.UTC(2026, 5, 8, 12) });
    engine.set(createDiary());
    const filter = { ...ANY, ...own };
    const totals = { usd: 5, long: 5, short: 0, n: 1, since: Date.now() - days * DAY, keepDays: 90 };
    expect(renderLiquidationSummaryCard(filter, totals, false).toString()).toContain(text);
  },
);

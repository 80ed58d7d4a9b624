import { expect, test } from 'vitest';
import { engine } from '../../diary/engine';
import { createDiary, createOperation } from '../../diary/fixture';
import type { LiveView } from '../../diary/types';
import { createRuleCheckContext } from './check-context';

test('no alert compares the portfolio with its plan while categories are turned off', () => {
  const doc = createDiary({ ops: [createOperation('2026-03-01', 'deposit', { asset: 'USDT', qty: 100, price: 1 })] });
  engine.set(doc);
  const live = engine.liveView({}) as LiveView;
  const countRows = () => createRuleCheckContext(live).listPlanRows(live).length;
  expect(countRows()).toBe(1);
  doc.settings.useCats = false;
  expect(countRows()).toBe(0);
});

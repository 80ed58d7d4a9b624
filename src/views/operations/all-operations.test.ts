// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { views } from '../../app/views';
import { engine } from '../../diary/engine';
import { createDiary, createOperation } from '../../diary/fixture';
import { $ } from '../../foundation/ui/elements';
import './all-operations';
import './operations';

test.each(['operations', 'opsall'] as const)('“Today” in the open page %s is yesterday after midnight', (id) => {
  vi.useFakeTimers({ now: Date.UTC(2024, 2, 4, 22) });
  engine.set(createDiary({ ops: [createOperation('2024-03-04', 'deposit', { asset: 'USDT', qty: 100 })] }));
  const host = document.createElement('div');
  views[id]?.render(host);
  expect($('.grp-h .ell', host)?.textContent).toBe('Сегодня');
  vi.setSystemTime(Date.UTC(2024, 2, 5, 9));
  views[id]?.update(engine.liveView({}));
  expect($('.grp-h .ell', host)?.textContent).toBe('Вчера');
  vi.useRealTimers();
});

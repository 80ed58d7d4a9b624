import { expect, it } from 'vitest';
import { createOperation } from '../diary/fixture';
import { engine } from '../diary/engine';
import { exporter } from './exporter';
import { createEdgeCaseDiary } from './fixture';
import { SHEET_NAMES } from './monthly/layout';
import { readWorkbook } from './read/workbook';

it('a period before the first valued day is exported with only its operations, and an empty period is refused', () => {
  const doc = createEdgeCaseDiary();
  doc.ops.push(createOperation('2020-05-01', 'deposit', { asset: 'USDT', qty: 5 }));
  doc.days = doc.days.slice(3);
  engine.set(doc);
  const { byName } = readWorkbook(exporter.build('2020-01-01', '2020-12-31'));
  expect([...byName.keys()]).toEqual([SHEET_NAMES.operations]);
  expect(byName.get(SHEET_NAMES.operations)?.get(1, 3)).toBe('USDT');
  expect(() => exporter.build('2019-01-01', '2019-12-31')).toThrow('Нет данных за выбранный период');
});

// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { views } from '../../app/views';
import { engine } from '../../diary/engine';
import { createDiary } from '../../diary/fixture';
import './portfolio';

test.each([
  [undefined, 'where assets can be added', 'Добавьте активы: «Активы»'],
  ['sum', 'where its data come from', 'Это общий портфель'],
] as const)('the screen of an empty portfolio of the kind %s says %s', (pfKind, _, text) => {
  const doc = createDiary();
  doc.settings.pfKind = pfKind;
  engine.set(doc);
  const host = document.createElement('div');
  views['portfolio']?.render(host);
  expect(host.textContent).toContain(text);
});

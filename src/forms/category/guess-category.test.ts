import { expect, test } from 'vitest';
import { createDiary } from '../../diary/fixture';
import { engine } from '../../diary/engine';
import { guessCategory } from './guess-category';

test.each<[kind: string, own: string[], guess: string]>([
  ['btc', ['Крипта', 'Биткоин'], 'Биткоин'],
  ['btc', ['Крипта', 'Акции'], 'Крипта'],
  ['crypto', ['Акции', 'Облигации'], ''],
  ['crypto', ['Токены акций', 'Разное'], ''],
  ['crypto', ['Долгосрок'], 'Долгосрок'],
  ['crypto', ['Bitcoin', 'Altcoins'], 'Altcoins'],
  ['crypto', ['Bitcoin', 'Aktien'], ''],
  ['btc', ['Валюта'], 'Активы'],
  ['stock', ['Валюта', 'Крипта'], ''],
  ['stock', ['Золото', 'Биржа'], 'Биржа'],
  ['stock', [], 'Активы'],
  ['stable', ['Крипта'], 'Валютный фонд'],
  ['gold', ['Металлы', 'Крипта'], 'Металлы'],
])('an asset of kind %s gets the best matching category among %j', (kind, own, guess) => {
  const doc = createDiary({ assets: [] });
  doc.categories = [...doc.categories.slice(0, 1), ...own.map((name) => ({ name, plan: 0, color: '#000000' }))];
  engine.set(doc);
  expect(guessCategory(kind)).toBe(guess);
});

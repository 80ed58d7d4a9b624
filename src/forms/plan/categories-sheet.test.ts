// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { engine } from '../../diary/engine';
import { createDiary } from '../../diary/fixture';
import { openCategoriesSheet } from './categories-sheet';

vi.stubGlobal('fetch', () => Promise.reject(new Error('silent')));

it('saving the categories brings back none that another tab has renamed or deleted meanwhile', () => {
  const doc = createDiary();
  engine.set(doc);
  openCategoriesSheet();
  engine.renameCategory('ETH', 'Ether');
  doc.categories = doc.categories.filter(({ name }) => name !== 'BTC');
  [...document.querySelectorAll('button')].find(({ textContent }) => textContent?.trim() === 'Сохранить')?.click();
  expect(doc.categories.map(({ name }) => name)).toEqual(['Валютный фонд', 'Ether']);
});

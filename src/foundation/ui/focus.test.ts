// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { html } from '../text/markup';
import { openSheet } from './sheets/sheets';

test('closing a dialog returns the focus to the row, or to its page when the row was deleted', () => {
  document.body.innerHTML = '<main><button>A</button></main>';
  const [page, row] = [document.querySelector('main'), document.querySelector('button')];
  row?.focus();
  openSheet({ title: 'Delete?', body: html`` }).close();
  expect(document.activeElement).toBe(row);
  const question = openSheet({ title: 'Delete?', body: html`` });
  row?.remove();
  question.close();
  expect(document.activeElement).toBe(page);
});

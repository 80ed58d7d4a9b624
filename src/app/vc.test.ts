// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { engine } from '../diary/engine';
import { createClosedDay, createDiary, createOperation } from '../diary/fixture';
import { store } from '../foundation/store';
import { getPeriodReturn } from './kit/period-return';
import { vc } from './vc';

it('a click on a total shows it in the next of the chosen currencies', () => {
  const save = vi.spyOn(store, 'save').mockReturnValue();
  document.body.innerHTML = '<div id="toast-root"></div>';
  const doc = engine.set(createDiary());
  Object.assign(doc.settings, { curList: ['USD', 'RUB', 'BTC'], displayCur: 'RUB' });
  vc.cycleCur();
  expect(doc.settings.displayCur).toBe('BTC');
  vc.cycleCur();
  expect(doc.settings.displayCur).toBe('USD');
  expect(save).toHaveBeenCalledTimes(2);
  doc.settings.curList = ['USD'];
  vc.cycleCur();
  expect([save.mock.calls.length, document.querySelector('.toast')?.textContent]).toEqual([
    2,
    'Другие валюты — в «Настройки» → «Валюта и курс»',
  ]);
});

it('the button that explains a return doesn’t click the card under it', async () => {
  const ops = [createOperation('2022-01-10', 'deposit', { asset: 'USDT', qty: 5 })];
  engine.set(createDiary({ ops, days: [createClosedDay('2024-03-02', {})] }));
  document.body.innerHTML = `<div id="card">${String(vc.retInfoBtn('ALL'))}</div>`;
  const card = vi.fn<() => void>();
  document.getElementById('card')?.addEventListener('click', card);
  document
    .querySelector<HTMLElement>('#card svg')
    ?.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true }));
  expect(card).not.toHaveBeenCalled();
  await expect
    .poll(() => document.querySelector('.sheet')?.textContent)
    .toMatch(/TWR — доходность самих активов.*стоимость по дням посчитана с 2 марта 2024/s);
});

it.each([
  [{ mwr: 0.1, twr: 0.2 }, 0.1],
  [{ mwr: 0, twr: 0.2 }, 0],
  [{ mwr: null, twr: 0.2 }, 0.2],
  [{ mwr: NaN, twr: 0.2 }, 0.2],
  [null, null],
])('of the returns %j the one shown is %f', (stats, shown) => expect(getPeriodReturn(stats)).toBe(shown));

it('an exchange picker offers an empty choice only when requested', () => {
  expect(String(vc.exOptions('okx', true))).toMatch(/^<option value="" >Не указана.*value="okx" selected>OKX/);
  expect(String(vc.exOptions(null, true))).toMatch(/^<option value="" selected>/);
  expect(String(vc.exOptions())).toMatch(/^<option value="mexc" >MEXC/);
});

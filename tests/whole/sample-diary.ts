/** A diary of four months. Its prices are close to those of the simulated market. */
import type { Page } from 'playwright-core';
import { createClosedDay, createCoin, createDiary, createOperation, USDT } from '../../src/diary/fixture';
import type { Diary } from '../../src/diary/types';
import type { Namespace } from '../../src/foundation/qz';
import { addDays, getToday } from '../../src/foundation/time/days';

declare const QZ: Required<Namespace>;

const DAYS = 120;
const [COINS, ALTS, GOLD] = ['Основные монеты', 'Альткоины с высоким риском', 'Золото'];

const HELD = [
  { id: 'BTC', name: 'Bitcoin', cat: COINS, color: '#F7931A', qty: 0.5284, price: 90_000 },
  { id: 'ETH', name: 'Ethereum', cat: COINS, color: '#627EEA', qty: 5.214, price: 3300 },
  { id: 'SOL', name: 'Solana', cat: ALTS, color: '#8A5CF0', qty: 61.8, price: 160 },
  { id: 'DOGE', name: 'Dogecoin', cat: ALTS, color: '#BA9F33', qty: 31_000, price: 0.17 },
  { id: 'PAXG', name: 'PAX Gold', cat: GOLD, color: '#B8892B', qty: 2.15, price: 4200 },
];

const ago = (days: number) => addDays(getToday(), -days);

function createSampleDiary(): Diary {
  const pricesOn = (day: number) =>
    Object.fromEntries(HELD.map(({ id, price }, at) => [id, price * (1 - day / 900 + Math.sin(day / 9 + at) / 25)]));
  const doc = createDiary({
    assets: [
      { ...USDT, name: 'Tether', color: '#26A17B' },
      ...HELD.map(({ id, name, cat, color }) => createCoin(id, { name, cat, color })),
    ],
    ops: [
      createOperation(ago(DAYS), 'deposit', { asset: 'USDT', qty: 110_000, price: 1, time: '09:00' }),
      ...HELD.map(({ id, qty }) =>
        createOperation(ago(DAYS), 'buy', { asset: id, qty, price: pricesOn(DAYS)[id], fund: 'USDT' }),
      ),
      createOperation(ago(40), 'deposit', {
        asset: 'USDT',
        qty: 1845.2,
        price: 1,
        cur: 'RUB',
        rub: 150_000,
        rubRate: 81.29,
      }),
      createOperation(ago(21), 'transfer', { asset: 'ETH', qty: 0.3, toAsset: 'SOL', toQty: 5.4 }),
      createOperation(ago(12), 'income', { asset: 'BTC', qty: 0.0002, ex: 'okx', note: 'за приглашение друга' }),
      createOperation(ago(6), 'withdraw', { asset: 'USDT', qty: 250, price: 1 }),
      {
        ...createOperation(ago(4), 'sell', { asset: 'BTC', qty: 0.05, price: 91_200, fee: 4.56, fund: 'USDT' }),
        id: 'sale',
      },
      createOperation(ago(2), 'note', { note: 'Пересмотреть план, когда биткоин займёт больше половины портфеля' }),
    ],
    days: Array.from({ length: DAYS }, (_, at) => createClosedDay(ago(DAYS - at), pricesOn(DAYS - at), { fx: 81 })),
    stakes: [{ id: 'stake', asset: 'ETH', qty: 2, apr: 4.5, term: 0, start: ago(40), payout: 'D' }],
  });
  doc.categories = [
    ...doc.categories.filter(({ name }) => name === USDT.cat).map((fund) => ({ ...fund, plan: 0.15 })),
    { name: COINS, plan: 0.6, color: '#F7931A' },
    { name: ALTS, plan: 0.15, color: '#8A5CF0' },
    { name: GOLD, plan: 0.1, color: '#F2C94C' },
  ];
  Object.assign(doc.settings, { setup: 'done', tourDone: true, curList: ['USD', 'RUB'] });
  return doc;
}

/** Replaces the open diary by the sample diary. The language, the theme and the colour scheme stay. */
export async function loadSampleDiary(page: Page): Promise<void> {
  await page.waitForSelector('#splash', { state: 'detached' });
  await page.evaluate(async (doc) => {
    // The settings that record which themes have been introduced are kept. Without them, the app would select the
    // Petersburg theme.
    const { lang, theme, skin, autumnIntro, spbIntro, fbIntro, wsIntro } = QZ.engine.get()?.settings ?? doc.settings;
    Object.assign(doc.settings, { lang, theme, skin, autumnIntro, spbIntro, fbIntro, wsIntro });
    QZ.engine.set(doc);
    await QZ.app.afterDataChange();
  }, createSampleDiary());
}

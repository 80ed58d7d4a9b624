import { describe, expect, it } from 'vitest';
import {
  addAsset,
  ensureBuiltInStablecoin,
  isDollarEquivalent,
  isStablecoin,
  listMissingBuiltInStablecoins,
} from './assets';
import {
  getCurrentCategoryName,
  getCategoryColor,
  findOrCreateCategoryByExactName,
  ensureCategory,
  getCashFundName,
  CATEGORY_COLORS,
  renameCategory,
  isBotCategoryName,
} from './categories';
import { computeDiaryOn, createCoin, createDiary, createOperation } from '../fixture';
import type { Diary } from '../types';

const cat = (name: string) => ({ name, plan: 0.1, color: '#000000' });

function withCategories(...names: string[]): Diary {
  const doc = createDiary();
  doc.categories.push(...names.map(cat));
  return doc;
}

describe('renaming a category', () => {
  it('changes the name everywhere in the diary, and keeps the old name as an alias for old reports', () => {
    const doc = withCategories('Альта');
    Object.assign(doc.settings, { catsShown: ['c:Альта', 'a:ETH'], kpiCat: 'Альта' });
    doc.assets.push(createCoin('SOL', { cat: 'Альта' }));
    doc.ops.push(
      createOperation('2024-03-01', 'buy', { cat: 'Альта', payCat: 'Альта' }),
      createOperation('2024-03-01', 'realloc', { fromCat: 'BTC', toCat: 'Альта' }),
    );
    doc.days.push({ d: '2024-03-01', src: 'excel', cats: { Альта: 5, BTC: 1 } });
    doc.baseline = { d: '2024-03-01', q: { SOL: 1 }, alloc: { Альта: { a: { SOL: 1 } } }, flow: 0 };
    doc.subPlans = { Альта: { SOL: 1 } };

    const before = JSON.stringify(doc);

    expect(renameCategory(doc, 'Альта', ' Альткоины ')).toBe(true);
    expect(JSON.stringify({ ...doc, catAlias: {} })).toBe(before.replaceAll('Альта', 'Альткоины'));
    expect(doc.catAlias).toEqual({ Альта: 'Альткоины' });

    renameCategory(doc, 'Альткоины', 'Альта');
    expect(doc.catAlias).toEqual({ Альткоины: 'Альта' });
  });

  it('to a name that only old reports use adds up the figures of both', () => {
    const doc = withCategories('Альта');
    doc.days.push({ d: '2024-03-01', src: 'excel', cats: { Старое: 7, BTC: 1, Альта: 5 } });
    doc.baseline = {
      d: '2024-03-01',
      q: { SOL: 3 },
      alloc: { Старое: { a: { SOL: 1 } }, Альта: { a: { SOL: 2 } } },
      flow: 0,
    };
    renameCategory(doc, 'Альта', 'Старое');
    expect(doc.days[0]?.cats).toEqual({ Старое: 12, BTC: 1 });
    expect(doc.baseline.alloc).toEqual({ Старое: { a: { SOL: 3 } } });
  });

  it('fails if the name is taken, and then changes nothing', () => {
    const doc = withCategories('Альта', 'Акции');
    const before = JSON.stringify(doc);
    expect(() => renameCategory(doc, 'Альта', 'Акции')).toThrow('Акции');
    expect([
      renameCategory(doc, 'Альта', ' '),
      renameCategory(doc, 'нет', 'x'),
      renameCategory(doc, 'Альта', 'Альта'),
    ]).toEqual([false, false, false]);
    expect(JSON.stringify(doc)).toBe(before);
  });
});

it('a new category gets a colour that no other category has', () => {
  const doc = withCategories();
  doc.categories = [CATEGORY_COLORS[1], CATEGORY_COLORS[2], CATEGORY_COLORS[3]].map((color, place) => ({
    name: `${place}`,
    plan: 0,
    color,
  }));
  const colors = CATEGORY_COLORS.map((_, place) => ensureCategory(doc, `new ${place}`).color);
  expect(new Set(colors.slice(0, -3)).size).toBe(CATEGORY_COLORS.length - 3);
  expect(colors.slice(0, -3)).not.toContain(CATEGORY_COLORS[3]);
});

describe('category names', () => {
  it('lead through aliases to the current name, but never past a category that exists', () => {
    const doc = withCategories('Альта', 'Крипта');
    Object.assign(doc.catAlias, { Старое: 'Крипта', Крипта: 'Альта', А: 'Б', Б: 'А' });
    expect(['Старое', 'Крипта', 'А', 'constructor'].map((name) => getCurrentCategoryName(doc, name))).toEqual([
      'Крипта',
      'Крипта',
      'А',
      'constructor',
    ]);
  });

  it('that are used again give the deleted categories readable names with their last day', () => {
    const doc = withCategories();
    for (const t of [1, 2]) {
      findOrCreateCategoryByExactName(doc, 'Крипта');
      doc.ops.push(createOperation('2024-03-05', 'deposit', { cat: 'Крипта', t }));
      doc.categories.pop();
      (doc.formerCats ??= []).push({ name: 'Крипта', heir: 'BTC', d: '2024-03-05', t, assets: [], manual: [] });
    }
    findOrCreateCategoryByExactName(doc, 'Крипта');
    const names = ['Крипта · до 05.03.2024', 'Крипта · до 05.03.2024 (2)'];
    expect([doc.ops.map(({ cat }) => cat), doc.formerCats?.map(({ name }) => name)]).toEqual([names, names]);
  });

  it('may be names of built-in object properties, such as "constructor"', () => {
    const doc = withCategories();
    for (const name of ['constructor', '__proto__', 'toString']) {
      expect(ensureCategory(doc, name).name).toBe(name);
      expect(getCategoryColor(doc, `${name}?`)).toMatch(/^#[0-9A-F]{6}$/);
      doc.ops.push(createOperation('2024-03-01', 'deposit', { asset: 'USDT', qty: 2, price: 1, cat: name }));
    }
    const { alloc } = computeDiaryOn(doc, '2024-03-02').ledger.finalState;
    expect(Object.entries(alloc).map(([name, { a }]) => [name, a['USDT']])).toEqual([
      ['constructor', 2],
      ['__proto__', 2],
      ['toString', 2],
    ]);
    expect(renameCategory(doc, '__proto__', 'valueOf')).toBe(true);
    expect(getCurrentCategoryName(doc, '__proto__')).toBe('valueOf');
  });
});

describe('assets', () => {
  it('get a unique id and the current name of their category', () => {
    const doc = withCategories('Альта');
    doc.catAlias['Крипта'] = 'Альта';
    const first = addAsset(doc, { ticker: 'SOL', cat: 'Крипта' });
    const second = addAsset(doc, { ticker: 'SOL', source: 'mexc', sym: 'SOLUSDT' });
    const third = addAsset(doc, { id: 'SOL' });
    expect(first).toMatchObject({ id: 'SOL', name: 'SOL', cat: 'Альта', color: CATEGORY_COLORS[0], kind: 'market' });
    // The second colour of the palette is reserved for bitcoin.
    expect(second.color).toBe(CATEGORY_COLORS[2]);
    expect(second).toMatchObject({
      id: expect.stringMatching(/^SOL-\w{3}$/),
      ticker: 'SOL',
      cat: 'Прочее',
      sym: 'SOLUSDT',
    });
    expect(second).not.toHaveProperty('source');
    expect(third.ticker).toBe(third.id);
    expect(addAsset(doc, { ticker: 'AAPL', source: 'tv', tv: 'NASDAQ:AAPL', sym: 'x' })).toMatchObject({
      source: 'tv',
      tv: 'NASDAQ:AAPL',
      cur: 'USD',
      tvType: '',
      sym: null,
    });
  });

  it('include built-in stablecoins once they are used, and restore archived ones', () => {
    const doc = createDiary({ assets: [createCoin('USDT', { archived: true, kind: 'cash' })] });
    expect(listMissingBuiltInStablecoins(doc).map(({ id }) => id)).toEqual(['USDT', 'USDC']);
    expect(ensureBuiltInStablecoin(doc, 'USDT')).toMatchObject({ archived: false });
    expect(ensureBuiltInStablecoin(doc, 'USDC')).toMatchObject({ cat: getCashFundName(doc), kind: 'cash' });
    expect(ensureBuiltInStablecoin(doc, 'DOGE')).toBeNull();
    expect([listMissingBuiltInStablecoins(doc), doc.assets.length]).toEqual([[], 2]);
  });

  it('are recognised as stablecoins by their ticker', () => {
    const assets = [...['DAI', 'dai', 'BUSD'].map((ticker) => createCoin('X', { ticker })), null];
    expect(assets.map(isDollarEquivalent)).toEqual([true, false, false, false]);
    expect(assets.map(isStablecoin)).toEqual([true, true, true, false]);
  });
});

it.each([
  [true, ['Торговый бот', 'Боты', 'Торговые роботы', 'Grid-bot', 'BOTS', 'КриптоБот']],
  [false, ['Заработок', 'Субботний портфель', 'Робототехника', 'Robotics', null]],
])('only a category that is named after a bot is a trading bot (%s)', (isBot, names) => {
  expect(names.map(isBotCategoryName)).toEqual(names.map(() => isBot));
});

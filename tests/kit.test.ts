/** The pieces that every screen is made of, as hands, keys and a screen reader meet them. */
import type { Page } from 'playwright-core';
import { describe, expect, test } from 'vitest';
import type { Namespace } from '../src/foundation/qz';
import { type Look, open as openApp } from './browser';

declare const QZ: Required<Namespace>;

/** What the fields and buttons of the page told. */
interface Told { told?: unknown[] }

/** Without frosted glass, which costs a browser without a graphics chip seconds. */
function open(look: Look = {}): Promise<Page> {
  return openApp({ ...look, globals: { QZ_LOW_GPU: true } });
}

/** Puts markup of the test's own into the page, under the shell. */
async function place(page: Page, markup: string): Promise<void> {
  await page.evaluate((text) => {
    const box = document.createElement('div');
    box.style.cssText = 'position:fixed;inset:120px auto auto 300px;z-index:9;display:flex;gap:20px';
    box.innerHTML = text;
    document.body.prepend(box);
  }, markup);
}

/** A sheet with one button of each given class; a press on it is told. */
async function sheet(page: Page, body: string, classes: string[] = ['primary']): Promise<void> {
  await page.evaluate(([text, names]) => {
    const told = (globalThis as Told).told ??= [];
    const box = document.createElement('div');
    box.innerHTML = text;
    for (const field of box.querySelectorAll('input')) field.addEventListener('change', () => told.push(`typed ${field.value}`));
    QZ.ui.sheet({
      title: 'Sheet', body: box,
      buttons: names.map((cls) => ({ text: cls, cls, onClick: () => told.push(cls) })),
      onClose: () => told.push('closed'),
    });
  }, [body, classes] as const);
  await page.locator('.sheet.show').last().waitFor();
}

function told(page: Page): Promise<unknown[]> {
  return page.evaluate(() => (globalThis as Told).told?.splice(0) ?? []);
}

const focused = (page: Page): Promise<string> => page.evaluate(() => document.activeElement?.id || document.activeElement?.className || '');

describe('a sheet', () => {
  test('keeps the keyboard inside and gives it back', async () => {
    const page = await open();
    await place(page, '<button id="opener">open</button>');
    await page.focus('#opener');
    await sheet(page, '<input id="one"><input id="two">');
    const dialog = page.getByRole('dialog', { name: 'Sheet' });
    expect(await dialog.getAttribute('aria-modal')).toBe('true');
    const stops: string[] = [];
    for (let i = 0; i < 5; i++) {
      await page.keyboard.press('Tab');
      stops.push(await focused(page));
    }
    expect(stops).toEqual(['icon-btn', 'one', 'two', 'btn primary', 'icon-btn']);
    await page.keyboard.press('Shift+Tab');
    expect(await focused(page)).toBe('btn primary');
    await page.keyboard.press('Escape');
    await dialog.waitFor({ state: 'detached' });
    expect(await told(page)).toEqual(['closed']);
    expect(await focused(page)).toBe('opener');
  });

  test('has Enter press its one main button, unless the key is wanted elsewhere', async () => {
    const page = await open();
    const enterIn = async (body: string, classes: string[]): Promise<unknown[]> => {
      await sheet(page, body, classes);
      await page.locator('#at').last().click();
      await page.keyboard.type('abc');
      await page.keyboard.press('Enter');
      await page.evaluate(() => QZ.ui.closeTopSheet());
      return (await told(page)).filter((text) => text !== 'closed');
    };
    expect(await enterIn('<input id="at">', ['', 'primary'])).toEqual(['typed abc', 'primary']);
    expect(await enterIn('<textarea id="at"></textarea>', ['primary'])).toEqual([]);
    expect(await enterIn('<input id="at" type="search">', ['primary'])).not.toContain('primary');
    expect(await enterIn('<input id="at">', ['primary', 'primary'])).not.toContain('primary');
    expect(await enterIn('<input id="at">', ['primary danger'])).not.toContain('primary danger');
  });

  test('is replaced by its own copy, and covered by another', async () => {
    const page = await open();
    const [titles, left] = await page.evaluate(() => {
      for (const title of ['One', 'One', 'Two']) void QZ.ui.alert(title, 'text');
      const names = [...document.querySelectorAll('.sheet:not([inert]) .title')].map((title) => title.textContent);
      return [names, [QZ.ui.closeTopSheet(), QZ.ui.sheetOpen(), QZ.ui.closeTopSheet(), QZ.ui.closeTopSheet()]];
    });
    expect(titles).toEqual(['One', 'Two']);
    expect(left).toEqual([true, true, true, false]);
  });

  test('does nothing more once it leaves, and asks its owner before it does', async () => {
    const page = await open();
    const heard = await page.evaluate(() => {
      const list: string[] = [];
      const made = QZ.ui.sheet({
        title: 'Form', buttons: [{ text: 'Save', cls: 'primary', onClick: () => list.push('save') }], onClose: () => list.push('closed'),
      });
      const { close } = made;
      made.close = () => list.push('asked');
      document.querySelector<HTMLElement>('.veil')?.click();
      made.el.querySelector<HTMLElement>('[data-close]')?.click();
      QZ.ui.closeTopSheet();
      close();
      close();
      made.foot.querySelector('button')?.click();
      return list;
    });
    expect(heard).toEqual(['asked', 'asked', 'asked', 'closed']);
  });

  test('moves by its head with a mouse, and comes back', async () => {
    const page = await open();
    await sheet(page, '<p>text</p>');
    const dialog = page.getByRole('dialog');
    const box = async () => {
      await page.waitForTimeout(300);
      return await dialog.boundingBox() ?? { x: 0, y: 0 };
    };
    const home = await box();
    await page.mouse.move(home.x + 200, home.y + 30);
    await page.mouse.down();
    await page.mouse.move(home.x + 320, home.y + 90, { steps: 4 });
    await page.mouse.up();
    const moved = await box();
    expect([moved.x - home.x, moved.y - home.y]).toEqual([120, 60]);
    await page.mouse.dblclick(moved.x + 200, moved.y + 30);
    expect(await box()).toEqual(home);
  });
});

test('a toast over a sheet leaves its total and its main button free', async () => {
  const page = await open({ width: 390, height: 844 });
  await sheet(page, '<p style="height:900px">long</p>');
  await page.evaluate(() => QZ.ui.toast('<b>saved</b>', 'err', 60_000));
  const toast = page.getByRole('alert');
  expect(await toast.textContent()).toBe('<b>saved</b>');
  const [note, foot] = [await toast.boundingBox(), await page.locator('.sheet-foot').boundingBox()];
  expect((note?.y ?? 0) + (note?.height ?? 0)).toBeLessThan(foot?.y ?? 0);
});

test('dialogs answer whichever way they close', async () => {
  const page = await open();
  const answer = async (ask: 'confirm' | 'alert' | 'prompt', act: () => Promise<void>): Promise<unknown> => {
    const answered = page.evaluate((kind): Promise<unknown> => QZ.ui[kind]('Title', 'Text', kind === 'prompt' ? '' : 'Yes'), ask);
    await page.locator('.sheet.show').waitFor();
    await act();
    const value = await answered;
    await page.locator('.sheet').waitFor({ state: 'detached' });
    return value;
  };
  const press = (name: string) => () => page.getByRole('button', { name, exact: true }).click();
  const away = () => page.mouse.click(5, 5);
  expect(await answer('confirm', press('Yes'))).toBe(true);
  expect(await answer('confirm', press('Отмена'))).toBe(false);
  expect(await answer('confirm', away)).toBe(false);
  expect(await answer('alert', away)).toBe(true);
  expect(await answer('prompt', press('OK'))).toBe('');
  expect(await answer('prompt', press('Отмена'))).toBe(null);
  expect(await answer('prompt', async () => {
    await page.waitForFunction(() => document.activeElement?.id === 'ui-prompt-in');
    await page.keyboard.type('Новый');
    await page.keyboard.press('Enter');
  })).toBe('Новый');
});

/** Two buttons, each with its list; what was chosen is told. */
async function withMenus(): Promise<Page> {
  const page = await open();
  await place(page, '<button id="a">a</button><button id="b">b</button>');
  await page.evaluate(() => {
    const list: unknown[] = (globalThis as Told).told = [];
    for (const id of ['a', 'b']) {
      const button = document.querySelector<HTMLElement>(`#${id}`);
      button?.addEventListener('click', () => {
        QZ.ui.menu(button, [['1', 'Да'], ['2', 'Нет'], ['3', 'Назад']], '2', (value) => list.push(id + value));
      });
    }
  });
  return page;
}

describe('a menu', () => {
  test('is one at a time; its own button only closes it', async () => {
    const page = await withMenus();
    const open = page.locator('.ui-menu');
    await page.click('#a');
    expect(await page.getByRole('option', { selected: true }).textContent()).toBe('Нет');
    await page.click('#b');
    expect(await open.count()).toBe(1);
    await page.click('#b');
    expect(await open.count()).toBe(0);
    await page.click('#a');
    await page.getByRole('option', { name: 'Нет' }).click();
    expect(await told(page)).toEqual(['a2']);
  });

  test('works by keys, and its Escape stops there', async () => {
    const page = await withMenus();
    await sheet(page, '<p>under it</p>');
    await told(page);
    await page.evaluate(() => document.querySelector<HTMLElement>('#a')?.click());
    await page.keyboard.press('ArrowDown');
    await page.keyboard.press('Enter');
    expect(await told(page)).toEqual(['a3']);
    await page.evaluate(() => document.querySelector<HTMLElement>('#a')?.click());
    await page.keyboard.press('Escape');
    expect([await page.locator('.ui-menu').count(), await page.locator('.sheet.show').count()]).toEqual([0, 1]);
  });

  test('of languages finds them by any of their names', async () => {
    const page = await withMenus();
    await page.evaluate(() => {
      const button = document.querySelector<HTMLElement>('#a');
      if (button) QZ.ui.langMenu(button, 'ru', (code) => (globalThis as Told).told?.push(code));
    });
    await page.waitForFunction(() => document.activeElement?.matches('input[type=search]'));
    await page.keyboard.type('zzz');
    expect(await page.getByText('Ничего не найдено').isVisible()).toBe(true);
    await page.keyboard.press('ControlOrMeta+a');
    await page.keyboard.type('german');
    expect(await page.getByRole('option').allTextContents()).toEqual([expect.stringContaining('Deutsch')]);
    await page.keyboard.press('Enter');
    expect(await told(page)).toEqual(['de']);
  });
});

test('a select shows the app’s own list on a computer, the system’s where it asks for it', async () => {
  const page = await open();
  const options = '<option value="1">one</option><option disabled>no</option><option value="2">two</option>';
  await place(page, `<select id="own">${options}</select><select id="system" data-native>${options}</select>`);
  await page.evaluate(() => {
    const list: unknown[] = (globalThis as Told).told = [];
    for (const type of ['input', 'change']) document.addEventListener(type, ({ target }) => list.push(type + (target as HTMLSelectElement).value));
  });
  await page.click('#own');
  expect(await page.getByRole('option').and(page.locator('.vm-item')).allTextContents()).toEqual(['one', 'two']);
  await page.locator('.vm-item', { hasText: 'two' }).click();
  expect(await told(page)).toEqual(['input2', 'change2']);
  await page.dispatchEvent('#system', 'mousedown', { button: 0 });
  expect(await page.locator('.ui-menu').count()).toBe(0);
});

test('a time field offers hours, then minutes', async () => {
  const page = await open();
  await sheet(page, '<input id="time" type="time" value="07:30">');
  const value = (): Promise<string> => page.inputValue('#time');
  await page.click('#time');
  await page.click('[data-h="18"]');
  expect(await value()).toBe('18:30');
  await page.click('[data-m="05"]');
  expect([await value(), await page.locator('.time-pop').count()]).toEqual(['18:05', 0]);
  await told(page);
  await page.click('#time');
  await page.keyboard.press('Enter');
  expect([await page.locator('.time-pop').count(), await told(page)]).toEqual([0, []]);
});

/** A text six letters wide in a place of 100 px. */
function figure(fit: string, size: number): string {
  return `<div style="font-size:${size}px"><div data-fit="${fit}" style="width:100px"><i style="display:block;width:6em;height:1em"></i></div></div>`;
}

test('figures shrink to their place, not below their least size', async () => {
  const page = await open();
  await place(page, figure('', 20) + figure('18', 20) + figure('', 12));
  const sizes = await page.evaluate(() => {
    const [place] = document.body.children;
    QZ.ui.fitAll(place);
    return [...place?.querySelectorAll<HTMLElement>('[data-fit]') ?? []].map((box) => box.style.fontSize);
  });
  expect(sizes).toEqual(['16.5px', '18px', '']);
});

test('bars and sparklines name what is under the mouse', async () => {
  const page = await open();
  await place(page, `<i data-bartip="24 дек" data-barval="+5 $" data-barsign="pos" style="width:40px;height:40px"></i>
    <canvas id="line" style="width:100px;height:40px"></canvas>`);
  await page.hover('[data-bartip]');
  expect(await page.getByRole('tooltip').textContent()).toBe('24 дек+5 $');
  await page.evaluate(() => {
    const line = document.querySelector<HTMLCanvasElement>('#line');
    if (line) Object.assign(line, { _spk: { pts: [[1, 20], [99, 5]], idx: [0, 2], color: '#ff0000' } });
    QZ.ui.sparkTip(line, (i) => ({ t: `day ${i}`, v: `${i} $` }));
  });
  await page.hover('#line', { position: { x: 80, y: 20 } });
  expect(await page.getByRole('tooltip').allTextContents()).toEqual(['day 22 $']);
  await page.mouse.move(700, 700);
  expect(await page.getByRole('tooltip').count()).toBe(0);
});

test('nothing moves for who wants it still', async () => {
  const page = await open({ reducedMotion: true });
  await sheet(page, '<p>text</p>');
  await page.evaluate(() => QZ.ui.toast('text'));
  const moving = await page.evaluate(() => document.getAnimations().filter(({ playState }) => playState === 'running').length);
  expect(moving).toBe(0);
});

/** The components that all screens use, with mouse, touch, keyboard and screen readers. */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, describe, expect, onTestFinished, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { openInBrowser } from '../open-in-browser';

declare const QZ: Required<Namespace>;
/**
 * A global variable of the page, in which the fields, buttons and menus of these tests record what happened to them.
 */
declare const heard: unknown[];

/** All tests share one page, because the app takes much longer to start than any of them. */
let page: Page;
/**
 * Does nothing until the page is open, so that `afterAll` can call it even if opening fails.
 */
let close = (): Promise<void> => Promise.resolve();

beforeAll(async () => {
  // Blurred panels are turned off, because they take seconds without a graphics card.
  page = await openInBrowser({ reducedMotion: true, globals: { QZ_LOW_GPU: true } }, (end) => {
    // Keeps the function that closes the page for `afterAll`, since the page has to outlive the
    // single tests.
    close = end;
  });
  // Hides the app's page and its background, because drawing them again would slow down every step.
  await page.addStyleTag({ content: '#app, .bg-fx { visibility: hidden }' });
});
// The arrow function reads `close` only at the end. Passing `close` itself would register the
// empty function it holds at this moment.
afterAll(() => close());

// Restores a common starting point, since all tests work on the same page. The mouse is moved away
// so that nothing is still hovered from the test before.
beforeEach(async () => {
  await page.mouse.move(0, 0);
  await page.evaluate(() => {
    QZ.ui.closePop();
    // One call closes at most one sheet, and a call without an open sheet does no harm. The
    // elements removed next include sheets that are still closing.
    for (let i = 0; i < 9; i++) QZ.ui.closeTopSheet();
    for (const left of document.querySelectorAll('.sheet, .veil, .toast, .placed')) left.remove();
    // The list is emptied last, because closing the sheets above may itself record `closed`.
    Object.assign(globalThis, { heard: [] });
  });
});

/** Adds HTML to the page, in a box that is removed before the next test. */
async function place(markup: string): Promise<void> {
  await page.evaluate((text) => {
    const box = document.createElement('div');
    box.className = 'placed';
    box.style.cssText = 'position:fixed;inset:120px auto auto 300px;z-index:9;display:flex;gap:20px';
    box.innerHTML = text;
    // The box becomes the first child of the body, which the test of shrinking figures relies on
    // to find it.
    document.body.prepend(box);
  }, markup);
}

/**
 * Opens a sheet with one button for each of the given CSS classes. Clicks, changed fields and the closing of the sheet
 * are recorded in `heard`.
 */
async function sheet(body: string, classes: string[] = ['primary']): Promise<void> {
  await page.evaluate(
    ([text, names]) => {
      // Only `input` elements get a listener, so text typed into a `textarea` leaves no trace in
      // `heard`. Each button has its CSS class as its text, too, so tests can find it by that
      // name.
      const box = document.createElement('div');
      box.innerHTML = text;
      for (const field of box.querySelectorAll('input'))
        field.addEventListener('change', () => heard.push(`typed ${field.value}`));
      QZ.ui.sheet({
        title: 'Sheet',
        body: box,
        buttons: names.map((cls) => ({ text: cls, cls, onClick: () => heard.push(cls) })),
        onClose: () => heard.push('closed'),
      });
    },
    [body, classes] as const,
  );
  await page.locator('.sheet.show').last().waitFor();
}

function told(): Promise<unknown[]> {
  // `splice(0)` returns the records and empties the list in one step, so each call tells only what
  // has happened since the one before.
  return page.evaluate(() => heard.splice(0));
}

/**
 * Names the focused element by its id, or by its class if it has no id, as with the sheet's own
 * buttons.
 */
const focused = (): Promise<string> =>
  page.evaluate(() => document.activeElement?.id || document.activeElement?.className || '');

/**
 * Opens a sheet, types into its field `#at` and presses Enter. Returns what was recorded in `heard`, without the
 * closing of the sheet.
 */
async function enterIn(body: string, classes: string[]): Promise<unknown[]> {
  await sheet(body, classes);
  // `last()` picks the field of the newest sheet, as one from an earlier call may still be in the
  // document while it closes.
  await page.locator('#at').last().click();
  await page.keyboard.type('abc');
  await page.keyboard.press('Enter');
  await page.evaluate(() => QZ.ui.closeTopSheet());
  return (await told()).filter((text) => text !== 'closed');
}

describe('a sheet', () => {
  test('keeps the keyboard inside and gives it back', async () => {
    // The button is focused before the sheet opens, so that there is a place to which the focus
    // can return.
    await place('<button id="opener">open</button>');
    await page.focus('#opener');
    await sheet('<input id="one"><input id="two">');
    const dialog = page.getByRole('dialog', { name: 'Sheet' });
    expect(await dialog.getAttribute('aria-modal')).toBe('true');
    const stops: string[] = [];
    for (let i = 0; i < 5; i++) {
      await page.keyboard.press('Tab');
      stops.push(await focused());
    }
    // The sheet has four stops: its close button, the two fields and the main button. The fifth
    // Tab must therefore be back at the first, and Shift+Tab from there must reach the last.
    expect(stops).toEqual(['icon-btn', 'one', 'two', 'btn primary', 'icon-btn']);
    await page.keyboard.press('Shift+Tab');
    expect(await focused()).toBe('btn primary');
    await page.keyboard.press('Escape');
    await dialog.waitFor({ state: 'detached' });
    expect(await told()).toEqual(['closed']);
    expect(await focused()).toBe('opener');
  });

  test('has Enter press its one main button, unless the key is wanted elsewhere', async () => {
    // The field reports its change before the button is pressed, so the button's action can
    // already use the typed value.
    expect(await enterIn('<input id="at">', ['', 'primary'])).toEqual(['typed abc', 'primary']);
    expect(await enterIn('<textarea id="at"></textarea>', ['primary'])).toEqual([]);
    expect(await enterIn('<input id="at" type="search">', ['primary'])).not.toContain('primary');
    // With two main buttons, Enter would have to guess, so neither may be pressed. The same goes
    // for a single button marked as dangerous.
    expect(await enterIn('<input id="at">', ['primary', 'primary'])).not.toContain('primary');
    expect(await enterIn('<input id="at">', ['primary danger'])).not.toContain('primary danger');
  });

  test('ignores an Enter that belongs to text typed before it opened', async () => {
    // The whole sequence runs inside the page, because keys sent from Node would arrive too late
    // to hit the short moment after the question opens.
    const left = await page.evaluate(async () => {
      const how = { bubbles: true, cancelable: true };
      const press = (key: string): unknown =>
        document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { ...how, key }));
      QZ.ui.sheet({ title: 'Code', buttons: [{ text: 'OK', cls: 'primary' }] });
      press('6');
      await new Promise((done) => void setTimeout(done, 1));
      const answer = QZ.ui.confirm('Which one?', 'text');
      press('Enter');
      // Both titles are still there, so the Enter has neither answered the question nor pressed OK
      // in the sheet below it.
      const stood = [...document.querySelectorAll('.sheet:not([inert]) .title')].map((title) => title.textContent);
      // After an arrow key, Enter confirms the question, because the user must have seen it.
      press('ArrowDown');
      press('Enter');
      // The elements are evaluated from left to right: the question is answered first, then
      // `closeTopSheet` finds the code sheet still open and returns true. The second Enter has
      // thus reached only the question.
      return [stood, await answer, QZ.ui.closeTopSheet()];
    });
    expect(left).toEqual([['Code', 'Which one?'], true, true]);
  });

  test('accepts Enter at once if a click has opened it, but not if it has opened by itself', async () => {
    const answers = await page.evaluate(async () => {
      const answers: boolean[] = [];
      for (const comesByItself of [false, true]) {
        document.body.dispatchEvent(new MouseEvent('click', { detail: 1, bubbles: true }));
        // The pause puts the opening into a later task than the click, so the dialog no longer
        // counts as opened by it.
        if (comesByItself) await new Promise((done) => void setTimeout(done, 1));
        const answer = QZ.ui.confirm('Restore?', 'text');
        await new Promise((done) => void setTimeout(done, 1));
        document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }));
        // Closes the dialog if Enter was ignored, which makes the answer false. Without this, the
        // `await` below would wait for ever in the second round.
        QZ.ui.closeTopSheet();
        answers.push(await answer);
      }
      return answers;
    });
    expect(answers).toEqual([true, false]);
  });

  test('is replaced by its own copy, and covered by another', async () => {
    const [titles, left] = await page.evaluate(() => {
      for (const title of ['One', 'One', 'Two']) void QZ.ui.alert(title, 'text');
      const names = [...document.querySelectorAll('.sheet:not([inert]) .title')].map((title) => title.textContent);
      // Two sheets are left: the first call closes "Two", "One" is still open, the next call
      // closes it, and the last finds nothing to close.
      return [names, [QZ.ui.closeTopSheet(), QZ.ui.sheetOpen(), QZ.ui.closeTopSheet(), QZ.ui.closeTopSheet()]];
    });
    expect(titles).toEqual(['One', 'Two']);
    expect(left).toEqual([true, true, true, false]);
  });

  test('ignores clicks while it closes, and asks its owner before closing', async () => {
    const list = await page.evaluate(() => {
      const list: string[] = [];
      const made = QZ.ui.sheet({
        title: 'Form',
        buttons: [{ text: 'Save', cls: 'primary', onClick: () => list.push('save') }],
        onClose: () => list.push('closed'),
      });
      // Keeps the real function before it is replaced by one that only records the request. The
      // veil, the close button and `closeTopSheet` must all go through the replaced one, hence
      // `asked` three times with the sheet still open.
      const { close } = made;
      made.close = () => list.push('asked');
      document.querySelector<HTMLElement>('.veil')?.click();
      made.el.querySelector<HTMLElement>('[data-close]')?.click();
      QZ.ui.closeTopSheet();
      close();
      // The second call must have no effect, so `closed` is recorded once. The click on the button
      // after it must not save, as the sheet is already closing.
      close();
      made.foot.querySelector('button')?.click();
      return list;
    });
    expect(list).toEqual(['asked', 'asked', 'asked', 'closed']);
  });

  test('lets no second tap through to the page', async () => {
    // This button fills the window, so a second click that passed the closing sheet would
    // certainly hit it and be recorded as `under`.
    await place('<button id="under" style="position:fixed;inset:0">under</button>');
    await sheet('<p>text</p>', ['save']);
    await page.evaluate(() => {
      document.querySelector('#under')?.addEventListener('click', () => heard.push('under'));
      document.querySelector('.sheet-foot .btn')?.addEventListener('click', () => QZ.ui.closeTopSheet());
    });
    await page.getByRole('button', { name: 'save' }).dblclick();
    expect(await told()).toEqual(['save', 'closed']);
  });

  test('stays open after a double click, and closes at a click beside it', async () => {
    await place('<button id="opener">open</button>');
    await page.evaluate(() => {
      document.querySelector('#opener')?.addEventListener('click', () => {
        QZ.ui.sheet({ title: 'Sheet', onClose: () => heard.push('closed') });
      });
    });
    // The first click opens the sheet, and the second arrives when it is already open. It must not
    // be taken for a click beside the sheet, which would close it again.
    await page.dblclick('#opener');
    expect(await told()).toEqual([]);
    await page.mouse.click(5, 5);
    expect(await told()).toEqual(['closed']);
  });

  test('closes together with the open list of one of its fields', async () => {
    await sheet('<select id="at"><option>one</option></select>');
    await page.click('#at');
    expect(await page.locator('.ui-menu').count()).toBe(1);
    // The sheet is closed by code, because a click elsewhere could close the list on its own and
    // hide a mistake.
    await page.evaluate(() => QZ.ui.closeTopSheet());
    expect(await page.locator('.ui-menu').count()).toBe(0);
  });

  test('moves by its head with a mouse, and comes back', async () => {
    await sheet('<p>text</p>');
    const dialog = page.getByRole('dialog');
    const box = async () => (await dialog.boundingBox()) ?? { x: 0, y: 0 };
    const home = await box();
    // Takes hold of the sheet 200 px from its left edge and 30 px from its top. Moving the mouse
    // to 320 and 90 must shift it by 120 and 60 px.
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
  await page.setViewportSize({ width: 390, height: 844 });
  // The window size belongs to the shared page, so it has to be restored even if the test fails.
  onTestFinished(() => page.setViewportSize({ width: 1440, height: 900 }));
  await sheet('<p style="height:900px">long</p>');
  await page.evaluate(() => QZ.ui.toast('<b>saved</b>', 'err', 60_000));
  const toast = page.getByRole('alert');
  // The tags must appear as text. If the message were inserted as HTML, only "saved" would be left
  // here.
  expect(await toast.textContent()).toBe('<b>saved</b>');
  const [note, foot] = [await toast.boundingBox(), await page.locator('.sheet-foot').boundingBox()];
  expect((note?.y ?? 0) + (note?.height ?? 0)).toBeLessThan(foot?.y ?? 0);
});

/**
 * Returns a function instead of clicking at once, so that `answer` can perform the click after its
 * dialog has opened.
 */
const press = (name: string) => (): Promise<void> =>
  page.locator('.sheet.show').getByRole('button', { name, exact: true }).click();
const away = (): Promise<void> => page.mouse.click(5, 5);

/** Opens a dialog, performs an action and returns the dialog's result. */
async function answer(ask: 'confirm' | 'alert' | 'prompt', act: () => Promise<void>): Promise<unknown> {
  // The promise isn't awaited here, because it settles only when the dialog closes, and that is
  // what `act` brings about. The last argument is the initial text of a prompt, but the label of
  // the button in the other dialogs.
  const answered = page.evaluate(
    (kind): Promise<unknown> => QZ.ui[kind]('Title', 'Text', kind === 'prompt' ? '' : 'Yes'),
    ask,
  );
  await page.locator('.sheet.show').waitFor();
  await act();
  return answered;
}

test('dialogs return a result however they are closed', async () => {
  expect(await answer('confirm', press('Yes'))).toBe(true);
  expect(await answer('confirm', press('Отмена'))).toBe(false);
  expect(await answer('confirm', away)).toBe(false);
  expect(await answer('alert', away)).toBe(true);
  expect(await answer('prompt', press('OK'))).toBe('');
  // `null` means cancelled and an empty string means confirmed without text, so callers can tell
  // the two apart.
  expect(await answer('prompt', press('Отмена'))).toBe(null);
  expect(
    await answer('prompt', async () => {
      // Typing earlier would send the first letters to whatever had the focus before the field.
      await page.waitForFunction(() => document.activeElement?.id === 'ui-prompt-in');
      await page.keyboard.type('Новый');
      await page.keyboard.press('Enter');
    }),
  ).toBe('Новый');
});

test('a long step begins once, however often Enter is pressed', async () => {
  await sheet('<input id="at">');
  await page.click('#at');
  await page.evaluate(() => QZ.ui.loading(true));
  for (const key of ['Enter', 'Tab', 'Enter', 'Escape']) await page.keyboard.press(key);
  // Neither the main button nor the closing by Escape has been recorded. Once loading ends, the
  // focus must be in the field again, in spite of the Tab.
  expect(await told()).toEqual([]);
  await page.evaluate(() => QZ.ui.loading(false));
  expect(await focused()).toBe('at');
});

/** Adds two buttons that open a menu each. The chosen entry is recorded in `heard`. */
async function withMenus(): Promise<void> {
  await place('<button id="a">a</button><button id="b">b</button>');
  await page.evaluate(() => {
    for (const id of ['a', 'b']) {
      const button = document.querySelector<HTMLElement>(`#${id}`);
      button?.addEventListener('click', () => {
        QZ.ui.menu(
          button,
          [
            ['1', 'Да'],
            ['2', 'Нет'],
            ['3', 'Назад'],
          ],
          '2',
          (value) => heard.push(id + value),
        );
      });
    }
  });
}

describe('a menu', () => {
  test('is one at a time; its own button only closes it', async () => {
    await withMenus();
    const open = page.locator('.ui-menu');
    await page.click('#a');
    expect(await page.getByRole('option', { selected: true }).textContent()).toBe('Нет');
    await page.click('#b');
    expect(await open.count()).toBe(1);
    await page.click('#b');
    expect(await open.count()).toBe(0);
    await page.click('#a');
    await page.getByRole('option', { name: 'Нет' }).click();
    // The entry was already the selected one, and choosing it is reported all the same.
    expect(await told()).toEqual(['a2']);
  });

  test('works by keys, and its Escape stops there', async () => {
    await withMenus();
    await sheet('<p>under it</p>');
    await told();
    // The button lies behind the sheet, where the mouse can't reach it, so it is clicked by code.
    await page.evaluate(() => document.querySelector<HTMLElement>('#a')?.click());
    await page.keyboard.press('ArrowDown');
    await page.keyboard.press('Enter');
    // The keyboard starts at the selected entry 2, so one arrow down leads to 3. The main button
    // of the sheet below must not have reacted to the same Enter.
    expect(await told()).toEqual(['a3']);
    await page.evaluate(() => document.querySelector<HTMLElement>('#a')?.click());
    await page.keyboard.press('Escape');
    expect([await page.locator('.ui-menu').count(), await page.locator('.sheet.show').count()]).toEqual([0, 1]);
  });

  test('of languages finds them by any of their names', async () => {
    await withMenus();
    await page.evaluate(() => {
      const button = document.querySelector<HTMLElement>('#a');
      if (button) QZ.ui.langMenu(button, 'ru', (code) => heard.push(code));
    });
    await page.waitForFunction(() => document.activeElement?.matches('input[type=search]'));
    await page.keyboard.type('zzz');
    expect(await page.getByText('Ничего не найдено').isVisible()).toBe(true);
    // Selects the old text, so that the next word replaces it instead of being appended.
    await page.keyboard.press('ControlOrMeta+a');
    await page.keyboard.type('german');
    expect(await page.getByRole('option').allTextContents()).toEqual([expect.stringContaining('Deutsch')]);
    await page.keyboard.press('Enter');
    expect(await told()).toEqual(['de']);
  });
});

test('a select shows the app’s own list on a computer, the system’s where it asks for it', async () => {
  const options = '<option value="1">one</option><option disabled>no</option><option value="2">two</option>';
  await place(`<select id="own">${options}</select><select id="system" data-native>${options}</select>`);
  await page.evaluate(() => {
    const select = document.querySelector<HTMLSelectElement>('#own');
    for (const type of ['input', 'change']) select?.addEventListener(type, () => heard.push(type + select.value));
  });
  await page.click('#own');
  // The options of the `select` elements have the same role, so the class limits the search to the
  // app's list. The disabled option must not be in it.
  expect(await page.getByRole('option').and(page.locator('.vm-item')).allTextContents()).toEqual(['one', 'two']);
  await page.locator('.vm-item', { hasText: 'two' }).click();
  // Both events are sent in the order used by browsers, and the new value is already set at the
  // first.
  expect(await told()).toEqual(['input2', 'change2']);
  await page.dispatchEvent('#system', 'mousedown', { button: 0 });
  expect(await page.locator('.ui-menu').count()).toBe(0);
});

test('a time field offers hours, then minutes', async () => {
  await sheet('<input id="time" type="time" value="07:30">');
  const value = (): Promise<string> => page.inputValue('#time');
  await page.click('#time');
  await page.click('[data-h="18"]');
  // Choosing the hour keeps the minutes and leaves the list open. Choosing the minutes completes
  // the time and closes it.
  expect(await value()).toBe('18:30');
  await page.click('[data-m="05"]');
  expect([await value(), await page.locator('.time-pop').count()]).toEqual(['18:05', 0]);
  await told();
  await page.click('#time');
  await page.keyboard.press('Enter');
  // Enter closes the list without changing the time, and it must not press the sheet's main button
  // either.
  expect([await page.locator('.time-pop').count(), await told()]).toEqual([0, []]);
});

/**
 * Returns HTML with a placeholder for text in a space of 100 px. The placeholder is six times as wide as its font size,
 * and `fit` is the smallest font size to which it may shrink.
 */
function figure(fit: string, size: number): string {
  // The font size is set on the outer element, so the inner one has a size of its own only if
  // `fitAll` has given it one.
  return `<div style="font-size:${size}px"><div data-fit="${fit}" style="width:100px"><i style="display:block;width:6em;height:1em"></i></div></div>`;
}

test('figures shrink to their place, not below their least size', async () => {
  await place(figure('', 20) + figure('18', 20) + figure('', 12));
  const sizes = await page.evaluate(() => {
    const [place] = document.body.children;
    QZ.ui.fitAll(place);
    return [...(place?.querySelectorAll<HTMLElement>('[data-fit]') ?? [])].map((box) => box.style.fontSize);
  });
  // At 20 px the placeholder is 120 px wide. At 16.5 px it is 99 px and fits, while 17 px would
  // need 102. The second stops at its limit of 18 px, although 108 px are too wide. The third
  // needs only 72 px and stays unchanged.
  expect(sizes).toEqual(['16.5px', '18px', '']);
});

test('bars and sparklines name what is under the mouse', async () => {
  await place(`<i data-bartip="24 дек" data-barval="+5 $" data-barsign="pos" style="width:40px;height:40px"></i>
    <canvas id="line" style="width:100px;height:40px"></canvas>`);
  await page.hover('[data-bartip]');
  expect(await page.getByRole('tooltip').textContent()).toBe('24 дек+5 $');
  await page.evaluate(() => {
    const line = document.querySelector<HTMLCanvasElement>('#line');
    if (line)
      Object.assign(line, {
        _spk: {
          pts: [
            [1, 20],
            [99, 5],
          ],
          idx: [0, 2],
          color: '#ff0000',
        },
      });
    QZ.ui.sparkTip(line, (i) => ({ t: `day ${i}`, v: `${i} $` }));
  });
  // The mouse is 19 px from the point at 99 and 79 px from the one at 1, so the second point is
  // chosen. Its entry in `idx` is 2, which gives "day 2" and "2 $", read together as "day 22 $".
  await page.hover('#line', { position: { x: 80, y: 20 } });
  expect(await page.getByRole('tooltip').allTextContents()).toEqual(['day 22 $']);
  await page.mouse.move(700, 700);
  expect(await page.getByRole('tooltip').count()).toBe(0);
});

test('nothing is animated if the user prefers reduced motion', async () => {
  await place('<i class="spinner"></i>');
  await sheet('<p>text</p>');
  await page.evaluate(() => QZ.ui.toast('text'));
  // The list includes CSS transitions as well as animations, so the spinner, the opening sheet and
  // the toast are all covered.
  const moving = await page.evaluate(
    () => document.getAnimations().filter(({ playState }) => playState === 'running').length,
  );
  expect(moving).toBe(0);
});

test('a loaded logo covers its placeholder completely, in every size', async () => {
  const logo = '<img class="coin-logo" alt="" src="https://logos.example/btc.svg">';
  await place(['', 'sm', 'xs'].map((size) => `<span class="coin ${size}">${logo}</span>`).join(''));
  // A third match exists only when all three logos have loaded, so this one wait is enough for all
  // sizes.
  await page.locator('.placed .coin-logo.loaded').nth(2).waitFor();
  const sizes = await page
    .locator('.placed .coin-logo')
    .evaluateAll((logos) =>
      logos.map((one) => [one.clientWidth, one.clientHeight, getComputedStyle(one).padding].join(' ')),
    );
  // `clientWidth` includes the padding, so a logo with a visible margin could still have the right
  // size. That is why the padding is compared, too.
  expect(sizes).toEqual(['38 38 0px', '28 28 0px', '20 20 0px']);
});

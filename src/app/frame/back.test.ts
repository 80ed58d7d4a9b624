// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { html } from '../../foundation/text/markup';
import { native } from '../../foundation/native';
import { QZ } from '../../foundation/qz';
import { state } from '../state';
import { views } from '../views';
import { goBack } from './back';
import { drawer } from './side-menu';
import { registerPopover } from '../../foundation/ui/menus/popover';
import { closeTopSheet } from '../../foundation/ui/sheets/stack';
import { openSheet } from '../../foundation/ui/sheets/sheets';

const PAGES = ['overview', 'assets', 'operations', 'opsall', 'settings', 'set-look', 'themes', 'voice'] as const;

/** The names of the sheets and other layers that were closed, in this order. */
let closed: string[] = [];

/**
 * The open state lives in the parameter itself: `close` sets it to false, so the next `goBack` no
 * longer finds this layer open and moves on to the one below.
 */
function layer(name: string, open = true): { isOpen(): boolean; close(): void } {
  return {
    isOpen: () => open,
    close() {
      open = false;
      closed.push(name);
    },
  };
}

const sheet = (name: string): unknown =>
  openSheet({ title: name, body: html`${name}`, onClose: () => closed.push(name) });

// Page state, overlay and the entries on `QZ` are shared by all tests in this module, so each test
// starts by resetting them. The pages are empty stubs, enough for navigation to find them.
beforeEach(() => {
  document.body.innerHTML = '<div id="app"><main id="view"></main></div>';
  for (const id of PAGES) views[id] = { render() {}, update() {}, destroy() {} };
  closed = [];
  Object.assign(state, { view: 'overview', lastMain: 'overview', overlay: null });
  for (const name of ['lock', 'tour', 'setup', 'term'] as const) delete QZ[name];
});

test('going back closes the topmost layer first, and leaves the page last', async () => {
  state.view = 'assets';
  sheet('sheet');
  const chart = document.body.appendChild(document.createElement('div'));
  chart.className = 'chart-fs';
  // The overlay has to clear `state.overlay` itself when it closes; otherwise the next step back
  // would meet it again.
  state.overlay = {
    close() {
      state.overlay = null;
      chart.remove();
      closed.push('chart');
    },
  };
  sheet('sheet over the chart');
  drawer.open();
  // The menu gets its `show` class with a delay. Waiting for it makes sure that the menu is really
  // open before the next sheet is put on top.
  await expect.poll(() => document.querySelector('.drawer.show')).not.toBeNull();
  sheet('sheet over the menu');
  QZ.tour = { ...layer('tour'), start() {} };

  // Six steps give five names, because the menu doesn't record its closing. It closes third,
  // between the sheet above it and the sheet over the chart, and is checked separately below.
  const steps = Array.from({ length: 6 }, () => goBack());
  expect(closed).toEqual(['tour', 'sheet over the menu', 'sheet over the chart', 'chart', 'sheet']);
  expect(drawer.isOpen()).toBe(false);
  expect(steps).toEqual(Array.from(steps, () => true));
  expect(state.view).toBe('assets');

  // With all layers gone, the next step changes the page from assets to overview. The step after
  // that finds nothing left and returns false, which tells the caller that the press wasn't used.
  expect([goBack(), state.view]).toEqual([true, 'overview']);
  expect(goBack()).toBe(false);
});

test('an open list closes before the sheet under it', () => {
  sheet('form');
  const list = document.body.appendChild(document.createElement('div'));
  registerPopover(list, null, () => closed.push('list'));
  expect([goBack(), goBack()]).toEqual([true, true]);
  expect(closed).toEqual(['list', 'form']);
});

test('an image closes before the sheet from which it was opened, also beside a chart', () => {
  document.body.insertAdjacentHTML('beforeend', '<div class="chart-fs"></div>');
  sheet('thread');
  // This flag sets the picture apart from a chart overlay. The `chart-fs` element in the page must
  // not make the sheet count as lying above the picture.
  state.overlay = {
    viewer: true,
    close() {
      state.overlay = null;
      closed.push('picture');
    },
  };
  expect([goBack(), goBack()]).toEqual([true, true]);
  expect(closed).toEqual(['picture', 'thread']);
});

test('while the app is locked, only sheets above the lock screen close', () => {
  QZ.lock = { isLocked: () => true } as typeof QZ.lock;
  state.view = 'assets';
  sheet('diary');
  // The diary sheet was opened without `overLock`, so it stays open and the page stays too. False
  // is returned although a sheet is open.
  expect(goBack()).toBe(false);
  openSheet({ title: 'code', body: html``, overLock: true, onClose: () => closed.push('code') });
  expect(goBack()).toBe(true);
  expect(goBack()).toBe(false);
  expect([closed, state.view]).toEqual([['code'], 'assets']);
  // The diary sheet is still open at this point and would otherwise remain on the sheet stack for
  // the next test.
  closeTopSheet();
});

test('going back within the setup or a chart tab doesn’t change the page', () => {
  state.view = 'assets';
  const home = vi.fn<() => void>();
  Object.assign(QZ, { term: { back: () => true, home } });
  expect([goBack(), state.view]).toEqual([true, 'assets']);
  // In a browser, Back also leads from the chart tab to the diary. On a native host it doesn't.
  expect(home).toHaveBeenCalledTimes(1);
  // The getter is replaced to imitate a native host. The count of calls to `home` stays at one, so
  // the second step back didn't call it.
  const host = vi.spyOn(native, 'available', 'get').mockReturnValue(true);
  expect([goBack(), state.view]).toEqual([true, 'assets']);
  expect(home).toHaveBeenCalledTimes(1);
  host.mockRestore();
  // `term` is still set here, so this covers a setup that is open at the same time as a chart tab.
  Object.assign(QZ, { setup: { isOpen: () => true, back: () => true } });
  expect([goBack(), state.view]).toEqual([true, 'assets']);
});

test.each([
  ['themes', 'set-look'],
  ['set-look', 'settings'],
  ['settings', 'operations'],
  ['voice', 'operations'],
  ['opsall', 'operations'],
  ['assets', 'overview'],
])('going back from %s leads to %s', (from, to) => {
  // `lastMain` differs from the overview on purpose: it shows that settings, voice and opsall
  // return to the last main page, while themes and set-look go up to their parent page and assets
  // leads to the overview.
  Object.assign(state, { view: from, lastMain: 'operations' });
  expect([goBack(), state.view]).toEqual([true, to]);
});

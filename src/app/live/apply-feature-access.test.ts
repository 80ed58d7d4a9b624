// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest';
import { engine } from '../../diary/engine';
import { html } from '../../foundation/text/markup';
import { QZ } from '../../foundation/qz';
import { state } from '../state';
import { views } from '../views';
import { goToPage } from '../pages/navigation';
import { applyFeatureAndThemeAvailability, rememberDisplayedThemeAndFeatures } from './apply-feature-access';
import { openSheet } from '../../foundation/ui/sheets/sheets';

type Conditions = NonNullable<typeof QZ.cond>;

const closed = new Set<string>();
let drawn: string[] = [];

const toasts = (): string[] =>
  [...document.querySelectorAll('.toast')].map(({ textContent }) => textContent?.trim() ?? '');

/** Makes a theme or feature available or unavailable, as the server's owner can, and lets the app apply the change. */
function change(id: string, open: boolean): void {
  if (open) closed.delete(id);
  else closed.add(id);
  document.querySelector('#toast-root')?.replaceChildren();
  drawn = [];
  applyFeatureAndThemeAvailability();
}

beforeEach(() => {
  document.body.innerHTML = '<div id="app"><main id="view"></main></div><div id="toast-root"></div>';
  closed.clear();
  for (const id of ['overview', 'markets', 'themes'] as const) {
    views[id] = { render: () => drawn.push(id), update() {}, destroy() {} };
  }
  QZ.cond = {
    season: () => 'winter',
    seasonal: (id): boolean => id === 'winter',
    skinOpen: (id) => !closed.has(id),
    skinVisible: (id) => !closed.has(id),
    feature: (id) => ({ visible: !closed.has(id) }),
    mountBanner: (_place) => void drawn.push('banner'),
  } as Conditions;
  const doc = engine.newDb();
  Object.assign(doc.settings, {
    skin: 'football',
    seasonSeen: 'winter',
    autumnIntro: '1',
    spbIntro: '1',
    fbIntro: '1',
    wsIntro: '1',
  });
  engine.set(doc);
  goToPage('markets', { noHash: true });
  rememberDisplayedThemeAndFeatures();
});

test('a theme that the server’s owner closes is replaced, and returns when it is opened again', () => {
  change('football', false);
  expect([document.documentElement.dataset['skin'], drawn]).toEqual(['standard', ['markets']]);
  expect(toasts()).toEqual(['Тема «Футбол» сейчас недоступна — включена «Стандартная»']);
  change('football', true);
  expect([document.documentElement.dataset['skin'], toasts()]).toEqual(['football', ['Тема «Футбол» снова с вами']]);
  change('spb', false);
  expect([drawn, toasts()]).toEqual([[], []]);
});

test('when the server’s owner closes the page that is shown, the overview opens instead', () => {
  change('markets', false);
  expect([state.view, document.querySelector('[data-nav=markets]')]).toEqual(['overview', null]);
  change('spb', false);
  expect(drawn).toEqual(['banner']);
});

test('the theme gallery is rendered again after a change, but not under an open sheet', () => {
  goToPage('themes', { noHash: true });
  change('spb', false);
  expect(drawn).toEqual(['themes']);
  const sheet = openSheet({ title: 'mood', body: html`` });
  change('spb', true);
  expect(drawn).toEqual([]);
  sheet.close();
});

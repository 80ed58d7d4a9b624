// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startApp, useFreshDevice } from '../../../tests/fakes/settings-app';

const WARNING = 'Браузер может удалить дневник';

interface Visit {
  vendor?: string;
  standalone?: boolean;
  ownWindow?: boolean;
  host?: boolean;
  signedIn?: boolean;
  entered?: boolean;
}

beforeEach(useFreshDevice);
afterEach(() => vi.unstubAllGlobals());

async function visit({
  vendor = 'Apple Computer, Inc.',
  standalone,
  ownWindow,
  host,
  signedIn,
  entered = true,
}: Visit) {
  vi.stubGlobal(
    'navigator',
    Object.create(navigator, { vendor: { value: vendor }, standalone: { value: standalone } }),
  );
  vi.stubGlobal('matchMedia', (query: string) => ({ matches: ownWindow && query === '(display-mode: standalone)' }));
  const app = await startApp(host ? { kind: 'android' } : undefined);
  const { engine } = await import('../../diary/engine');
  const { openDataSheet } = await import('../../excel/sheets/data-sheet');
  app.server.signedIn = () => Boolean(signedIn);
  engine.set(engine.newDb());
  if (entered) engine.ensureBuiltin('USDT');
  const place = document.body.appendChild(document.createElement('div'));
  app.cond.mountBanner(place);
  openDataSheet();
  const told = (): boolean[] => [place.textContent, app.sheetText()].map((text) => text.includes(WARNING));
  return { place, told };
}

test.each<[who: string, Visit, concerned: boolean]>([
  ['a guest in Safari', {}, true],
  ['one who has entered nothing yet', { entered: false }, false],
  ['one with an account', { signedIn: true }, false],
  ['one who opens it from an iPhone’s home screen', { standalone: true }, false],
  ['one who has it in a Mac’s Dock', { ownWindow: true }, false],
  ['one with the native app', { host: true }, false],
  ['one in Chrome', { vendor: 'Google Inc.' }, false],
  ['one in Firefox', { vendor: '' }, false],
])('the warning that the browser may delete the diary is shown to %s, %j: %s', async (_who, given, concerned) => {
  expect((await visit(given)).told()).toEqual([concerned, concerned]);
});

test('a dismissed warning doesn’t return, but the export page still shows it', async () => {
  const { place, told } = await visit({});
  place.querySelector<HTMLElement>('[data-dismiss]')?.click();
  expect(told()).toEqual([false, true]);
  expect((await visit({})).told()).toEqual([false, true]);
});

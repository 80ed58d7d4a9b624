import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Doc } from './notes';

const files = vi.hoisted(() => new Map<string, string>());

vi.mock('./shelf', () => ({ shelvedNames: () => [...files.keys()] }));
vi.mock('./device', () => ({
  parsed: (text: string | null): unknown => JSON.parse(text ?? 'null'),
  readText: (name: string) => files.get(name) ?? null,
  writeText: (name: string, text: string) => files.set(name, text),
  deleteText: (name: string) => files.delete(name),
}));

const FILE = JSON.stringify({ settings: { theme: 'dark', paper: { cash: 1000, pos: {}, fills: [] } } });

const bought = (coin: string, cash: number) => ({ cash, pos: { [coin]: { qty: 1 } }, fills: [{ id: coin }] });

async function openTab() {
  vi.resetModules();
  const notes = await import('./notes');
  const doc = JSON.parse(FILE) as Doc;
  notes.remember(doc, FILE);
  return {
    settings: doc.settings,
    change(settings: object): void {
      Object.assign(doc.settings, settings);
      notes.tell(doc);
    },
    hear: () => notes.hearAll(doc),
  };
}

beforeEach(() => {
  files.clear();
  vi.useFakeTimers({ toFake: ['Date'] });
});
afterEach(() => vi.useRealTimers());

test('two tabs that make a demo trade in the same instant end with one whole account, and the same one', async () => {
  const [first, second] = [await openTab(), await openTab()];
  first.change({ paper: bought('BTC', 400), theme: 'light' });
  second.change({ paper: bought('ETH', 900) });
  for (const tab of [first, second, await openTab()]) {
    tab.hear();
    expect(tab.settings).toEqual({ theme: 'light', paper: bought('ETH', 900) });
  }
});

test('a demo trade made after the clock was put back reaches the other tab', async () => {
  const [first, second] = [await openTab(), await openTab()];
  first.change({ paper: bought('BTC', 400) });
  second.hear();
  // The leader has written it.
  files.clear();
  vi.setSystemTime(Date.now() - 3_600_000);
  second.change({ paper: bought('ETH', 900) });
  first.hear();
  expect(first.settings.paper).toEqual(bought('ETH', 900));
});

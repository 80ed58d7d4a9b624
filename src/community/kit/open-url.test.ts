import { afterEach, expect, test, vi } from 'vitest';
import { native } from '../../foundation/native';
import { openWebPageInReader, openWebPage } from './open-url';

afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

function opened(hostHas: string[], address: unknown): unknown[][] {
  const calls: unknown[][] = [];
  vi.spyOn(native, 'has').mockImplementation((name) => hostHas.includes(name));
  vi.spyOn(native, 'sync').mockImplementation((...call) => calls.push(call));
  vi.stubGlobal('window', { open: (...call: unknown[]) => calls.push(['tab', ...call]) });
  openWebPage(address);
  openWebPageInReader(address, 'Title');
  return calls;
}

test.each([
  'file:///etc/passwd',
  ' java\nscript:alert(1)',
  'data:text/html,x',
  'intent://a#Intent;end',
  '//a.example',
  'https://',
  '',
  7,
])('%j isn’t opened, because it isn’t a web address', (address) =>
  expect([opened(['openUrl', 'openReader'], address), opened([], address)]).toEqual([[], []]),
);

const PAGE = 'https://a.example/b';
const TAB = ['tab', PAGE, '_blank', 'noopener'];
test.each([
  [
    ['openUrl', 'openReader'],
    [
      ['openUrl', PAGE],
      ['openReader', PAGE, 'Title'],
    ],
  ],
  [
    ['openUrl'],
    [
      ['openUrl', PAGE],
      ['openUrl', PAGE],
    ],
  ],
  [[], [TAB, TAB]],
])('a web address is normalised, then opened by the native host’s functions %j or else in a new tab', (has, calls) =>
  expect(opened(has, ' HTTPS://a.example/b')).toEqual(calls),
);

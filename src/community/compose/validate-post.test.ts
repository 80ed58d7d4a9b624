import { expect, test } from 'vitest';
import { validatePost, getComposerLimits, type ComposerInput } from './validate-post';

const BLANK: ComposerInput = { title: '  ', text: ' ok ', tickers: '', source: '', sourceName: '' };
const NO_SOURCE = { problem: 'Укажите источник новости — ссылку на издание', field: 'source' };
const NEWS = { title: 'T', text: 'ok', symbols: [] };

test.each([
  ['community', { text: ' a ' }, { problem: 'Напишите текст' }],
  [
    'community',
    { tickers: 'btc, eth;sol  ton,' },
    { body: { title: '', text: 'ok', symbols: ['btc', 'eth', 'sol', 'ton'] } },
  ],
  ['news', { source: 'nowhere' }, { problem: 'Напишите заголовок новости' }],
  ['news', { title: 'T' }, NO_SOURCE],
  ['news', { title: 'T', source: 'outlet/a.html' }, NO_SOURCE],
  ['news', { title: 'T', source: ' a.example/b' }, { body: { ...NEWS, source: 'https://a.example/b' } }],
  [
    'news',
    { title: 'T', source: 'HTTP://a.example', sourceName: ' A ' },
    { body: { ...NEWS, source: 'HTTP://a.example', sourceName: 'A' } },
  ],
] as const)('a post for the feed "%s" with the input %j is checked and prepared for sending', (feed, typed, checked) =>
  expect(validatePost(feed, { ...BLANK, ...typed }, [])).toEqual(checked),
);

test.each([
  ['community', true, true, 6000],
  ['community', false, false, 2000],
  ['ideas', false, true, 2000],
  ['news', true, false, 6000],
] as const)(
  'the feed "%s" has its own limits if the server allows pictures in the community: %s',
  (feed, voicePics, pictures, longest) => {
    expect(getComposerLimits(feed, { voicePics })).toEqual({ feed, allowsPictures: pictures, maxLength: longest });
  },
);

// @vitest-environment happy-dom
import * as fc from 'fast-check';
import { expect, test, vi } from 'vitest';
import { setInnerHtml } from '../../foundation/text/markup';
import { renderMarkdown } from './render-markdown';
import { insertSnippet, createLinkSnippet } from './snippets';

// Server paths such as "/v1/media/v-1" are expected below with this base in front. Imports are
// evaluated before this line runs, so the base has to be read when a text is rendered, not when a
// module loads.
vi.stubGlobal('QZ_SERVER_BASE', 'https://own.example');

const PHOTO = 'https://pics.example/a_b_c.jpg';
const a = (address: string, text: string) => `<a class="lib-a" href="#" data-liburl="${address}">${text}</a>`;
const img = (source: string, alt = '') => `<img class="lib-img" src="${source}" alt="${alt}" loading="lazy">`;
/**
 * Drops the icons, so that the expected markup of a link card doesn't depend on their drawings.
 */
const written = (source: string) => String(renderMarkdown(source)).replace(/<svg.*?<\/svg>/g, '');

/**
 * Parses the markup into real elements, so that attributes are checked as the DOM sees them and
 * not as they are spelled.
 */
function shown(source: string): HTMLElement {
  const box = document.createElement('div');
  setInnerHtml(box, renderMarkdown(source));
  return box;
}

// In the row with three figures in a row, each address is refused: a picture over plain http, a
// path with "..", and a video from another site. They render nothing, yet they still split "a" and
// "b" into two paragraphs.
test.each([
  ['# a\n### b\n#### c', '<h2>a</h2><h4>b</h4><p>#### c</p>'],
  ['a\r\nb\rc\n \nd', '<p>a<br>b<br>c</p><p>d</p>'],
  ['3. a\n4) b\n- c\n • d\ne', '<ol start="3"><li>a</li><li>b</li></ol><ul><li>c</li><li>d</li></ul><p>e</p>'],
  ['1. a\n\n2. b\n3. c', '<ol><li>a</li></ol><ol start="2"><li>b</li><li>c</li></ol>'],
  ['> a\n>\n>b\n***\n--', '<blockquote>a<br><br>b</blockquote><hr><p>--</p>'],
  [`![<i>](${PHOTO})`, `<figure>${img(PHOTO, '&lt;i&gt;')}<figcaption>&lt;i&gt;</figcaption></figure>`],
  [`a\n![](http://pics.example/a.jpg)\n![](/v1/media/../me)\n@[](${PHOTO})\nb`, '<p>a</p><p>b</p>'],
  [
    '@[clip](/v1/media/v-1)',
    '<figure class="lib-vid"><video src="https://own.example/v1/media/v-1" controls playsinline preload="metadata"></video><figcaption>clip</figcaption></figure>',
  ],
  [
    ' <https://www.x.io/a?b&c> ',
    '<a class="lib-link" href="#" data-liburl="https://www.x.io/a?b&amp;c"><span><b>x.io</b><small>https://www.x.io/a?b&amp;c</small></span></a>',
  ],
])('the block elements of %j are rendered', (source, markup) => expect(written(source)).toBe(markup));

// In "**a `b** c`" the bold span covers 0 to 8 with its content at 2 to 6, and the code span
// covers 4 to 11. The code reaches past the bold content, so it stays plain text. In the row with
// 26 letters "p", the path has 27 characters, more than 24, and is cut to 22: the slash and 21
// letters.
test.each([
  [
    '**a** __b__ *да* _c_ `d **e**` ***f***',
    '<b>a</b> <b>b</b> <i>да</i> <i>c</i> <code>d <b>e</b></code> <i><b>f</b></i>',
  ],
  ['snake_case_name 2*3*4 * a* <b>&amp;', 'snake_case_name 2*3*4 * a* &lt;b&gt;&amp;amp;'],
  ['**a `b** c`', '<b>a `b</b> c`'],
  ['(https://www.x.io/), HTTP://x.io', `(${a('https://www.x.io/', 'x.io')}), HTTP://x.io`],
  [`см. http://x.io/${'p'.repeat(26)}?q.`, `см. ${a(`http://x.io/${'p'.repeat(26)}?q`, `x.io/${'p'.repeat(21)}…`)}.`],
  ['*[**a** http://y.io](http://x.io/_b_)*', `<i>${a('http://x.io/_b_', '**a** http://y.io')}</i>`],
  ['[a](javascript:b) [](x) ![a](file:b)!', '[a](javascript:b) [](x) !'],
  [`a ![*b* http://x.io \`c\`](${PHOTO})`, `a ${img(PHOTO, '*b* http://x.io `c`')}`],
  [`[![b](${PHOTO})](http://x.io)`, a('http://x.io', img(PHOTO, 'b'))],
  ['a http://x.io"b http://x.io<c', `a ${a('http://x.io', 'x.io')}&quot;b ${a('http://x.io', 'x.io')}&lt;c`],
  ['http://x.io[a](http://y.io) b', `${a('http://x.io', 'x.io')}${a('http://y.io', 'a')} b`],
  ['\u00000\u0000 <<< [a](http://x.io/&amp;)', `\u00000\u0000 &lt;&lt;&lt; ${a('http://x.io/&amp;amp;', 'a')}`],
])('the inline elements of %j are rendered', (source, markup) => expect(written(source)).toBe(`<p>${markup}</p>`));

/**
 * Every element that may appear, with the attributes it may have. The names are in lower case,
 * because the test lowers them before comparing.
 */
const ATTRIBUTES = new Map<string, string[]>([
  ...'p br h2 h3 h4 hr figcaption span small blockquote ul li code b i'
    .split(' ')
    .map((tag): [string, string[]] => [tag, []]),
  ['ol', ['start']],
  ['figure', ['class']],
  ['img', ['class', 'src', 'alt', 'loading']],
  ['video', ['src', 'controls', 'playsinline', 'preload']],
  ['a', ['class', 'href', 'data-liburl']],
  ['svg', ['class', 'viewbox', 'aria-hidden']],
  ['path', ['d']],
]);
const SIGNS = [
  ...'[ ] ( ) ]( ![ @[ * ** _ __ ` # > < - 1. " \' & &quot; <script> javascript: http:// /v1/media/m a я'.split(' '),
  ' ',
  '\n',
  '" onerror="x',
  PHOTO,
];
const word = fc.array(fc.constantFrom(...SIGNS), { maxLength: 5 }).map((signs) => signs.join(''));
/**
 * Builds nearly complete links, pictures and figures, which randomly joined signs would rarely
 * form. The openers with a line break put the mark at the start of a line, where it can become a
 * figure.
 */
const mark = fc
  .tuple(fc.constantFrom('[', '![', '\n![', '\n@['), word, fc.constantFrom(PHOTO, '/v1/media/m', ''), word)
  .map(([opener, text, address, tail]) => `${opener}${text}](${address}${tail})`);
const hostile = fc.array(fc.oneof(word, mark, fc.string()), { maxLength: 12 }).map((pieces) => pieces.join(''));

test('any text is rendered with allowed elements and attributes only, properly nested and with web addresses only', () => {
  fc.assert(
    fc.property(hostile, (source) => {
      // A stack of open tags. A closing tag that doesn't match the top is pushed with its slash
      // and can never be popped, so wrong nesting leaves the stack filled. This reads the string,
      // because a parser would repair the nesting unnoticed.
      const open: string[] = [];
      for (const [, closing, tag = ''] of written(source).matchAll(/<(\/?)(\w+)/g)) {
        if (closing && open.at(-1) === tag) open.pop();
        else if (!['br', 'hr', 'img'].includes(tag)) open.push(closing + tag);
      }
      expect(open).toEqual([]);
      for (const element of shown(source).querySelectorAll('*')) {
        const names = element.getAttributeNames().map((name) => name.toLowerCase());
        // The allowed list must contain all names found, not the other way round, so an element
        // may lack some of its attributes.
        expect(ATTRIBUTES.get(element.localName)).toEqual(expect.arrayContaining(names));
        expect(ATTRIBUTES.has(element.localName)).toBe(true);
        expect(element.getAttribute('href') ?? '#').toBe('#');
        // An element with neither attribute falls back to `PHOTO` and passes.
        expect(element.getAttribute('src') ?? element.getAttribute('data-liburl') ?? PHOTO).toMatch(/^https?:\/\//);
      }
    }),
    { numRuns: 1500 },
  );
});

test.each([
  [' x.io/a ', '[b]', 'https://x.io/a', 'b'],
  ['HTTP://x.io/A_(b)', 'c', 'http://x.io/A_%28b%29', 'c'],
  ['Https://x.io/<a>', '', 'https://x.io/%3Ca%3E', 'x.iohttps://x.io/%3Ca%3E'],
])('a link inserted for the typed address %j is rendered as a link to that address', (typed, words, address, text) => {
  const link = shown(createLinkSnippet(typed, words)?.text ?? '').querySelector('a');
  expect([link?.getAttribute('data-liburl'), link?.textContent]).toEqual([address, text]);
});

// "x" fails because at least two characters must follow the optional scheme.
test.each(['', 'https://', 'x', '/a/b', 'two words', 'https://.io'])(
  'no link is created for %j, because it isn’t a web address',
  (typed) => expect(createLinkSnippet(typed, 'a')).toBeNull(),
);

// The "|" in the results marks the caret. A block gets a blank line before it only if the text
// before is neither empty nor ends with a line break. Position 9 lies past the end of "ab" and
// acts as the end.
test.each([
  ['ab', 1, 1, true, 'a\n\nX\n\n|b'],
  ['a\nb', 2, 2, true, 'a\nX\n\n|b'],
  ['ab', 0, 0, true, 'X\n\n|ab'],
  ['abc', 1, 2, false, 'aX|c'],
  ['ab', 9, 9, false, 'abX|'],
])(
  'a snippet is inserted into %j at position %i, with blank lines after a block',
  (source, from, to, block, result) => {
    const { text, caret } = insertSnippet(source, from, to, { text: 'X', block });
    expect(`${text.slice(0, caret)}|${text.slice(caret)}`).toBe(result);
  },
);

// @vitest-environment happy-dom
import * as fc from 'fast-check';
import { beforeEach, expect, test, vi } from 'vitest';
import { html, type Markup, setInnerHtml } from '../text/markup';
import { reconcileHtml } from './reconcile-html';

let host: HTMLElement;
beforeEach(() => {
  host = document.createElement('div');
});

const row = (id: string, price: string, more?: Markup): Markup =>
  html`<button data-asset="${id}" class="${more ? 'wide' : ''}"><img src="${id}.png"><b>${price}</b>${more}</button>`;

test('elements that stay keep their DOM nodes, with the changes that the page made to them', () => {
  reconcileHtml(host, html`${row('BTC', '1')}${row('ETH', '2')}`);
  const [btc, eth] = host.children;
  btc?.querySelector('img')?.remove();
  eth?.querySelector('img')?.classList.add('loaded');
  expect(reconcileHtml(host, html`${row('BTC', '3', html`<i>new</i>`)}${row('ETH', '4')}`)).toBe(true);
  expect([host.children[0], host.children[1]]).toEqual([btc, eth]);
  expect(host.innerHTML).toBe(
    '<button data-asset="BTC" class="wide"><b>3</b><i>new</i></button>' +
      '<button data-asset="ETH" class=""><img src="ETH.png" class="loaded"><b>4</b></button>',
  );
});

test('the node of a removed element isn’t reused for another one', () => {
  reconcileHtml(host, html`${row('BTC', '1')}${row('ETH', '2')}`);
  const [btc] = host.children;
  reconcileHtml(host, html`${row('ETH', '2')}`);
  expect(host.innerHTML).toBe(row('ETH', '2').toString());
  expect(host.contains(btc ?? null)).toBe(false);
});

const rowsOf = (ids: string): Markup => html`${[...ids].map((id) => row(id, id))}`;

test('rows that change places keep their DOM nodes', () => {
  reconcileHtml(host, rowsOf('ABCD'));
  const elements = [...host.children];
  reconcileHtml(host, rowsOf('DBA'));
  expect([...host.children]).toEqual([3, 1, 0].map((i) => elements[i]));
  expect(host.innerHTML).toBe(rowsOf('DBA').toString());
});

/** Random nested elements with texts, classes and data attributes. */
const { part } = fc.letrec<{ part: Markup }>((tie) => ({
  part: fc.oneof(
    { maxDepth: 4 },
    fc.constantFrom('', 'a', '<b> & "c"', ' ').map((text) => html`${text}`),
    fc
      .record({
        id: fc.nat(2),
        cls: fc.constantFrom('', 'pos', '<'),
        inside: fc.array(tie('part'), { maxLength: 4 }),
        row: fc.boolean(),
      })
      .map(({ id, cls, inside, row }) =>
        row
          ? html`<div data-id="${id}" class="${cls}">${inside}</div>`
          : html`<b ${cls && html`title="${cls}"`}>${inside}</b>`,
      ),
  ),
}));

/** Replaces each text by a `font` element, as browsers do when they translate a page. */
function translate(place: Element): void {
  const texts = document.createTreeWalker(place, NodeFilter.SHOW_TEXT);
  const found: Text[] = [];
  while (texts.nextNode()) found.push(texts.currentNode as Text);
  for (const text of found) {
    if (text.parentElement?.nodeName === 'FONT' || !text.data.trim()) continue;
    const font = document.createElement('font');
    font.textContent = text.data;
    text.replaceWith(font);
  }
}

test.each([false, true])(
  'after any sequence of updates the page shows the latest one; translated by the browser: %s',
  (translated) => {
    fc.assert(
      fc.property(fc.array(part, { minLength: 2, maxLength: 6 }), (states) => {
        const place = document.createElement('div');
        const expected = document.createElement('div');
        for (const state of states) {
          reconcileHtml(place, state);
          setInnerHtml(expected, state);
          expect(place.innerHTML.replaceAll(/<\/?font>/g, '')).toBe(expected.innerHTML);
          expect(reconcileHtml(place, state)).toBe(false);
          if (translated) translate(place);
        }
      }),
      { numRuns: 2000 },
    );
  },
);

const cell = (name: string, price: string, cls: string): Markup =>
  html`<table><tbody><tr data-asset="A" class="${cls}" title="${name}"><td>${name}</td><td>${price}<br></td></tr></tbody></table>`;

test('when only texts and attributes change, no HTML is parsed', () => {
  const expected = document.createElement('div');
  reconcileHtml(host, cell('A & "B" <i>', '1', 'pos'));
  const first = host.querySelector('td');
  const parse = vi.spyOn(document, 'createElement');
  reconcileHtml(host, cell('<b>&amp;', '2', 'neg'));
  expect(parse).not.toHaveBeenCalled();
  parse.mockRestore();
  for (const state of [cell('<b>&amp;', '2', 'neg'), cell('', '', ''), cell('A & "B" <i>', '3', 'pos')]) {
    reconcileHtml(host, state);
    setInnerHtml(expected, state);
    expect(host.innerHTML).toBe(expected.innerHTML);
  }
  expect(host.querySelector('td')).toBe(first);
});

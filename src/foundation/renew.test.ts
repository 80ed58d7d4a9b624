// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { html, type Markup, put } from './markup';
import { renew } from './renew';

let host: HTMLElement;
beforeEach(() => {
  host = document.createElement('div');
});

const row = (id: string, price: string, more?: Markup): Markup =>
  html`<button data-asset="${id}" class="${more ? 'wide' : ''}"><img src="${id}.png"><b>${price}</b>${more}</button>`;

test('elements that stay remain, with what the page did to them', () => {
  renew(host, html`${row('BTC', '1')}${row('ETH', '2')}`);
  const [btc, eth] = host.children;
  btc?.querySelector('img')?.remove();
  eth?.querySelector('img')?.classList.add('in');
  expect(renew(host, html`${row('BTC', '3', html`<i>new</i>`)}${row('ETH', '4')}`)).toBe(true);
  expect([host.children[0], host.children[1]]).toEqual([btc, eth]);
  expect(host.innerHTML).toBe('<button data-asset="BTC" class="wide"><b>3</b><i>new</i></button>'
    + '<button data-asset="ETH" class=""><img src="ETH.png" class="in"><b>4</b></button>');
});

test('an element that stands for something else is another one', () => {
  renew(host, html`${row('BTC', '1')}${row('ETH', '2')}`);
  const [btc] = host.children;
  renew(host, html`${row('ETH', '2')}`);
  expect(host.innerHTML).toBe(row('ETH', '2').toString());
  expect(host.contains(btc ?? null)).toBe(false);
});

test('whatever comes after whatever, the page shows the latest', () => {
  const states = [
    html``, html`text`, html`<p>a</p><p>b</p>`, html`a <b>b</b> c`, html`<p title="x">a</p>`, html`<p>a<i data-n="1">1</i></p><p>c</p><p>d</p>`,
    html`<p><i data-n="2">1</i></p>tail`, html`&nbsp;<b>b</b>`, html`<table><tbody><tr><td>1</td></tr></tbody></table>`,
  ];
  for (const first of states) {
    for (const next of states) {
      renew(host, first);
      renew(host, next);
      expect(host.innerHTML).toBe(next.toString());
      expect(renew(host, next)).toBe(false);
    }
  }
});

const cell = (name: string, price: string, cls: string): Markup =>
  html`<table><tbody><tr data-asset="A" class="${cls}" title="${name}"><td>${name}</td><td>${price}<br></td></tr></tbody></table>`;

test('where only texts and looks change, nothing is parsed', () => {
  const expected = document.createElement('div');
  renew(host, cell('A & "B" <i>', '1', 'pos'));
  const first = host.querySelector('td');
  const parse = vi.spyOn(document, 'createElement');
  renew(host, cell('<b>&amp;', '2', 'neg'));
  expect(parse).not.toHaveBeenCalled();
  parse.mockRestore();
  for (const state of [cell('<b>&amp;', '2', 'neg'), cell('', '', ''), cell('A & "B" <i>', '3', 'pos')]) {
    renew(host, state);
    put(expected, state);
    expect(host.innerHTML).toBe(expected.innerHTML);
  }
  expect(host.querySelector('td')).toBe(first);
});

/** The icons of the moods, with small animations: a bull's head, a bear's head, three candles. */
import { html, type Markup } from '../../foundation/text/markup';

/**
 * One counter serves the whole module, so two icons without a key never define the same gradient
 * ids. With equal ids in one page, `url(#…)` would find the first definition only.
 */
let unnamed = 0;

/**
 * The head's fill refers to the gradient `${id}b`, so this markup works only inside the `<svg>` of
 * `renderBullsIcon`, which defines that gradient for the same `id`.
 */
const bullHead = (id: string): Markup =>
  html`<g class="bbi-bull"><path fill="#E6F0FF" d="M17.5 19C9 19 5.5 13 6.5 5c2.5 6 6 8 12 9zM30.5 19C39 19 42.5 13 41.5 5c-2.5 6-6 8-12 9z"/>
    <path fill="url(#${id}b)" d="M18 13h12q4 1 3.5 7L31 38q-1 6-7 6t-7-6l-2.5-18q-.5-6 3.5-7z"/>
    <ellipse cx="24" cy="38.5" rx="6" ry="4.2" fill="#6FA9F2"/>
    <g fill="#0B2457"><circle cx="21.6" cy="38.5" r="1"/><circle cx="26.4" cy="38.5" r="1"/></g>
    <g fill="#fff"><circle cx="19.8" cy="24" r="1.6"/><circle cx="28.2" cy="24" r="1.6"/></g></g>`;

/**
 * The ears and the head inherit the fill `${id}r` from their group. Each circle still runs through
 * the gradient's full range, because a gradient is measured on the box of the shape it fills.
 */
const bearHead = (id: string): Markup =>
  html`<g class="bbi-bear"><g fill="url(#${id}r)"><circle cx="13" cy="14" r="5.5"/><circle cx="35" cy="14" r="5.5"/><circle cx="24" cy="25" r="14"/></g>
    <ellipse cx="24" cy="31" rx="7" ry="5.4" fill="#FF9AA3"/><ellipse cx="24" cy="28.4" rx="2.6" ry="1.8" fill="#3a0710"/>
    <path fill="none" stroke="#3a0710" stroke-width="1.2" stroke-linecap="round" d="M21.2 32.4q2.8 2.2 5.6 0"/>
    <g fill="#fff"><circle cx="18.5" cy="22" r="1.6"/><circle cx="29.5" cy="22" r="1.6"/></g></g>`;

const arrow = (cls: string, colour: string, path: string): Markup =>
  html`<g class="${cls}"><path fill="none" stroke="${colour}" stroke-width="2.6" stroke-linecap="round" stroke-linejoin="round" d="${path}"/></g>`;

/**
 * Built once when the module loads, because the candles use plain colours and need no id. For the
 * first one, the wick runs from y 8 to 38 and the body from 14 to 32, both centred on x 11.
 */
const CANDLES = [
  { x: 11, top: 14, body: 18, from: 8, wick: 30, colour: '#2F80FF' },
  { x: 24, top: 18, body: 14, from: 13, wick: 25, colour: '#8FA1C4' },
  { x: 37, top: 15, body: 18, from: 10, wick: 30, colour: '#FF4D5E' },
].map(
  ({ x, top, body, from, wick, colour }) =>
    html`<g fill="${colour}"><rect x="${x - 1}" y="${from}" width="2" height="${wick}" rx="1"/><rect x="${x - 4}" y="${top}" width="8" height="${body}" rx="1.6"/></g>`,
);

function picture(mood: string, id: string): Markup {
  if (mood === 'gold') return html`${bullHead(id)}${arrow('bbi-up', '#7FD3FF', 'M42 40V30m-4 4 4-4 4 4')}`;
  if (mood === 'sun') return bullHead(id);
  if (mood === 'rain') return bearHead(id);
  if (mood === 'storm') return html`${bearHead(id)}${arrow('bbi-down', '#FF6B7A', 'M42 33v10m-4-4 4 4 4-4')}`;
  // Every other mood gets the candles, also a name that this function doesn't know.
  return html`<g class="bbi-flat">${CANDLES}</g>`;
}

/**
 * Returns the icon of a mood. Calls with the same `key` return the same markup. Without a key, the gradients of each
 * icon get new ids.
 */
export function renderBullsIcon(mood: string, key?: string): Markup {
  // The first icon without a key gets `bbi1`, and so the gradients `bbi1b` and `bbi1r`. An icon
  // with a key doesn't advance the counter.
  const id = `bbi${key ?? ++unnamed}`;
  return html`<svg class="wx-ic bb-ic ${mood}" viewBox="0 0 48 48" aria-hidden="true"><defs>
    <linearGradient id="${id}b" x2="0" y2="1"><stop stop-color="#8CC2FF"/><stop offset="1" stop-color="#1F5FD0"/></linearGradient>
    <linearGradient id="${id}r" x2="0" y2="1"><stop stop-color="#FF8A94"/><stop offset="1" stop-color="#C21E33"/></linearGradient>
    </defs>${picture(mood, id)}</svg>`;
}

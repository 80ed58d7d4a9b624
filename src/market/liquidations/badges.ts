/** The round icons of coins and exchanges. An exchange's icon shows its first letter until its image has loaded. */
import { renderAssetIcon } from '../../foundation/icons';
import { logos } from '../../foundation/logos';
import { html, type Markup } from '../../foundation/text/markup';
import { getCoinWithoutContractSize, getLiquidationExchangeName } from './texts';
import './badges.css';

const COIN_COLOURS = [
  '#F7931A',
  '#627EEA',
  '#26A17B',
  '#E84142',
  '#9945FF',
  '#23292F',
  '#F3BA2F',
  '#0098EA',
  '#C2A633',
  '#2A5ADA',
  '#E6007A',
  '#00AEEF',
];

/** The colours of the exchanges' icons, and their possible names at the logo service (`logos`). */
const BRANDS = new Map<string, { logos: string[]; ground?: string; ink?: string }>([
  ['binance', { logos: ['binance'], ground: '#F0B90B', ink: '#17181E' }],
  ['bybit', { logos: ['bybit'], ground: '#F7A600', ink: '#17181E' }],
  ['okx', { logos: ['okx', 'okex'], ground: '#E8ECF3', ink: '#000000' }],
  ['bitget', { logos: ['bitget'] }],
  ['htx', { logos: ['htx', 'huobi'], ground: '#1E7FE0', ink: '#FFFFFF' }],
  ['gate', { logos: ['gate', 'gateio'], ground: '#2354E6', ink: '#FFFFFF' }],
  ['bitmex', { logos: ['bitmex'], ground: '#E9344B', ink: '#FFFFFF' }],
  ['mexc', { logos: ['mexc'] }],
  ['kucoin', { logos: ['kucoin'] }],
]);

/**
 * For each exchange, the image that its icon shows or tries to load: `at` is the index of the image's name in the
 * exchange's `logos`, and `ok` is set once the image has loaded. An image that failed isn't tried again until the app
 * restarts.
 */
const iconStates = new Map<string, { at: number; ok?: boolean }>();

function listIconUrls(id: string): string[] {
  return BRANDS.get(id)?.logos.map((name) => `${logos.TV}provider/${name}.svg`) ?? [];
}

export function renderExchangeIcon(id: string): Markup {
  const { at, ok } = iconStates.get(id) ?? { at: 0 };
  const { ground, ink } = BRANDS.get(id) ?? {};
  const address = listIconUrls(id)[at];
  const name = getLiquidationExchangeName(id);
  const colours = ground && html`style="--c:${ground};--ink:${ink}"`;
  const picture =
    address &&
    html`<img alt="" referrerpolicy="no-referrer" src="${address}" data-ex="${id}" data-at="${at}" data-err="liq" data-load="liq">`;
  return html`<span class="ex-badge ${ok && 'pictured'}" data-brand="${id}" title="${name}" aria-hidden="true" ${colours}>${name.slice(0, 1).toUpperCase()}${picture}</span>`;
}

/** Tries the exchange's next image after one could not be loaded. */
export function tryNextExchangeIcon(image: HTMLImageElement): void {
  const id = image.dataset['ex'] ?? '';
  const at = Number(image.dataset['at']) + 1;
  const next = listIconUrls(id)[at];
  iconStates.set(id, { at });
  image.parentElement?.classList.remove('pictured');
  if (!next) return image.remove();
  image.dataset['at'] = String(at);
  image.src = next;
}

/** Shows an exchange's image once it has loaded. */
export function showLoadedExchangeIcon(image: HTMLImageElement): void {
  iconStates.set(image.dataset['ex'] ?? '', { at: Number(image.dataset['at']), ok: true });
  image.parentElement?.classList.add('pictured');
}

export function renderLiquidatedCoinIcon(sym: string, exchange?: string): Markup {
  const ticker = getCoinWithoutContractSize(sym);
  const hash = ticker.split('').reduce((sum, letter) => (sum * 31 + letter.charCodeAt(0)) % 997, 0);
  const color = COIN_COLOURS[hash % COIN_COLOURS.length] ?? '';
  return html`<span class="coin-on">${renderAssetIcon({ ticker, kind: 'market', color }, 'sm')}${exchange && renderExchangeIcon(exchange)}</span>`;
}

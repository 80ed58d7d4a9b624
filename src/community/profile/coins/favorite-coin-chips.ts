import { engine } from '../../../diary/engine';
import { T } from '../../../foundation/i18n';
import { renderAssetIcon, icon } from '../../../foundation/icons';
import { html, type Markup } from '../../../foundation/text/markup';
import { MAX_FAVORITE_COINS } from '../../rules/tickers';
import './coins.css';

const COLORS = '#F7931A #627EEA #26A17B #E84142 #9945FF #3A4A6B #F3BA2F #0098EA #C2A633 #2A5ADA #E6007A #00AEEF'.split(
  ' ',
);

function getCoinColor(ticker: string): string {
  let hash = 0;
  for (let i = 0; i < ticker.length; i++) hash = (hash * 31 + ticker.charCodeAt(i)) % 997;
  return COLORS[hash % COLORS.length] ?? '';
}

/**
 * Renders a coin's icon: the diary's icon if the coin is in the user's diary, otherwise a default one in a colour
 * chosen by the ticker.
 */
export function renderCoinIconOfTicker(ticker: string, size = 'sm'): Markup {
  const held = engine.get()?.assets.find((asset) => asset.ticker?.toUpperCase() === ticker);
  return renderAssetIcon(held ?? { kind: 'market', ticker, color: getCoinColor(ticker) }, size);
}

function renderChip(ticker: string, isRemovable: boolean): Markup {
  const cross = html`<button type="button" data-favx="${ticker}" aria-label="${T('Убрать')}">${icon('close')}</button>`;
  return html`<span class="fav-chip">${renderCoinIconOfTicker(ticker)}<b class="ell">${ticker}</b>${isRemovable && cross}</span>`;
}

export function renderAddCoinButton(text: string): Markup {
  return html`<button type="button" class="chip" data-favadd>${icon('plus')}${text}</button>`;
}

/**
 * Renders the favourite coins of a profile. The caller must handle the clicks on the remove buttons (`data-favx`) and
 * on the button that adds a coin (`data-favadd`).
 */
export function renderFavoriteCoinChips(
  tickers: readonly string[],
  isEditable = false,
  hasAddButton = isEditable,
): Markup {
  const add = hasAddButton && tickers.length < MAX_FAVORITE_COINS && renderAddCoinButton(T('Добавить'));
  return html`<div class="fav-chips">${tickers.map((ticker) => renderChip(ticker, isEditable))}${add}</div>`;
}

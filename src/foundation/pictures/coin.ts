/** Renders the round badge beside an asset's name, which shows the asset's logo, letters or an icon. */
import { addAlpha, sanitizeColor, darkenColor } from './colors';
import { icon } from './icon';
import { type LogoAsset, logos } from '../logos';
import { html, type Markup } from '../text/markup';

export interface CoinAsset extends LogoAsset {
  name?: string;
  cat?: string;
  color?: string;
}

const NO_COLOR = '#5A6E96';

const GLYPHS = new Map([
  ['BTC', '₿'],
  ['ETH', 'Ξ'],
  ['USDT', '₮'],
  ['USDC', '$'],
  ['XAUT', 'Au'],
  ['SOL', '◎'],
  ['BNB', 'B'],
  ['XMR', 'ɱ'],
  ['COINon', 'C'],
  ['MSTRon', 'M'],
  ['CRCLon', '◯'],
  ['TON', 'T'],
  ['XRP', 'X'],
  ['DOGE', 'Ð'],
  ['TRX', 'T'],
]);

/** Font sizes for one, two and three letters, chosen so that they stay readable in small badges. */
const FONT_SIZES = ['1rem', '.74rem', '.62rem'];

function getCoinLetters(ticker: string): string {
  const known = GLYPHS.get(ticker);
  if (known) return known;
  return ticker
    .replace(/on$/, '')
    .slice(0, ticker.length > 4 ? 2 : 3)
    .toUpperCase();
}

function getManualAssetIcon({ cat, name = '' }: CoinAsset): string {
  if (cat === 'Торговый бот' || /бот/i.test(name)) return 'bot';
  return cat === 'Трейдинг' ? 'zap' : 'wallet';
}

function renderBadgeContent(asset: CoinAsset): Markup {
  if (asset.kind === 'manual') return icon(getManualAssetIcon(asset));
  const glyph = getCoinLetters(asset.ticker || asset.id || '?');
  const logo = logos.html(asset);
  if (!logo.toString() && !asset.logo && asset.id) void logos.resolve(asset);
  return html`<span style="font-size:${FONT_SIZES[glyph.length - 1]}">${glyph}</span>${logo}`;
}

/**
 * The round badge of an asset: its letters, covered by its logo once that has loaded. Hidden from screen readers,
 * because the asset's name stands beside it.
 */
export function renderAssetIcon(asset?: CoinAsset | null, cls = ''): Markup {
  const color = sanitizeColor(asset?.color, NO_COLOR);
  return html`<span class="coin ${cls}" aria-hidden="true" style="--c:${addAlpha(color, 1)};--c2:${darkenColor(color)}">${renderBadgeContent(asset ?? {})}</span>`;
}

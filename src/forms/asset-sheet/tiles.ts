/** The actions on an asset's sheet, as tiles. Most of them open the form of an operation. */
import { isExchangePriced } from '../../diary/days/exchange-holdings';
import { engine } from '../../diary/engine';
import type { Asset, OperationType } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { QZ } from '../../foundation/qz';
import { html, type Markup } from '../../foundation/text/markup';
import { livePrice } from '../draft/market-price';
import { opForm } from '../operation/form';
import { moveAsset } from '../removal/move-asset';
import type { OpPreset } from '../types';
import { type AssetAction, getOrderedActions } from './tile-order';

interface Tile {
  label: string;
  sign: string;
  run(id: string, category: string | null): void;
}

function form(type: OperationType, createPreset: (id: string, category: string | null) => OpPreset): Tile['run'] {
  return (id, category) => opForm(type, null, { ...createPreset(id, category), ...(category && { cat: category }) });
}

function atMarket(id: string): OpPreset {
  const asset = engine.asset(id);
  // The known price of a coin that isn't held may be old. The form fetches the current one.
  if (asset && isExchangePriced(asset) && !engine.idsNow().has(id) && livePrice(id)) return { asset: id };
  const price = livePrice(id) ?? (engine.isStable(asset) ? 1 : null);
  return price ? { asset: id, price, found: price } : { asset: id };
}

function asHeld(asset: string, category: string | null): OpPreset {
  return { asset, value: category ? engine.catQty(category, asset) : (engine.qtyNow()[asset] ?? 0) };
}

const TILES = new Map<string, Tile>(
  Object.entries({
    buy: { label: 'Покупка', sign: 'plus', run: form('buy', atMarket) },
    sell: { label: 'Продажа', sign: 'minus', run: form('sell', atMarket) },
    buyWith: { label: 'Покупка', sign: 'plus', run: form('buy', (fund) => ({ fund })) },
    convert: { label: 'Конвертация', sign: 'swap', run: form('transfer', (asset) => ({ asset })) },
    deposit: { label: 'Пополнение', sign: 'download', run: form('deposit', atMarket) },
    withdraw: { label: 'Вывод', sign: 'upload', run: form('withdraw', atMarket) },
    income: { label: 'Доход', sign: 'coins', run: form('income', atMarket) },
    loss: { label: 'Убыток', sign: 'trendDown', run: form('loss', atMarket) },
    adjust: { label: 'Корректировка', sign: 'tag', run: form('adjust', asHeld) },
    stake: { label: 'Стейкинг', sign: 'lock', run: (asset) => QZ.staking?.form(null, { asset }) },
    move: { label: 'Перенос', sign: 'layers', run: (id, category) => category && moveAsset(category, id) },
  } satisfies Record<AssetAction, Tile>),
);

export function runAssetAction(action: string, asset: Asset, category: string | null): void {
  TILES.get(action)?.run(asset.id, category);
}

function tile(id: string): Markup | undefined {
  const found = TILES.get(id);
  const hint = id !== 'move' && html`title="${T('Перетащите, чтобы изменить порядок')}"`;
  return (
    found &&
    html`<button type="button" class="act" data-act="${id}" ${hint}>${icon(found.sign)}<span data-fit="8">${T(found.label)}</span></button>`
  );
}

function row(ids: readonly string[]): Markup {
  return html`<div class="acts of-${ids.length}">${ids.map(tile)}</div>`;
}

export function assetActions(asset: Asset, category: string | null, isExtraOpen: boolean): Markup {
  const { main, extra } = getOrderedActions(asset);
  return html`${row(category ? [...main, 'move'] : main)}
    <button type="button" class="link" data-more aria-expanded="${String(isExtraOpen)}">${isExtraOpen ? T('Скрыть') : T('Ещё')}${icon(isExtraOpen ? 'chevU' : 'chevD')}</button>
    ${isExtraOpen && row(extra)}`;
}

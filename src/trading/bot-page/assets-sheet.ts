/** A sheet in which the user edits the coins of a category and their weights. */
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, setInnerHtml } from '../../foundation/text/markup';
import { getTickerOfTypedCoin } from '../../market/exchanges/find-coins';
import { parseTypedNumber } from '../../foundation/text/parse-number';
import { bindClickHandlers } from '../../views/markets/kit/page-session';
import { renderNumberInput, formatBotSettingForInput } from '../bot-forms/fields';
import { parseNonNegativeNumberOr } from '../bot-forms/parse-settings';
import { createWeightedAsset } from '../rebalance/rebalance-settings';
import type { RebalanceCategory, WeightedAsset } from '../rebalance/types';
import { toast } from '../../foundation/ui/toasts';
import { $ } from '../../foundation/ui/elements';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { deepCopy } from '../../foundation/helpers';

function renderAssetList(assets: readonly WeightedAsset[]): Markup {
  const rows = assets.map(({ ticker, w }, index) => {
    const remove = html`<button type="button" class="icon-btn sm" data-remove="${index}" aria-label="${T('Убрать')}" title="${T('Убрать')}">${icon('trash')}</button>`;
    return html`<li><div><b class="ell">${ticker}</b></div>${renderNumberInput(`w${index}`, ticker, formatBotSettingForInput(w), '%')}${remove}</li>`;
  });
  const list =
    rows.length > 0 ? html`<ul class="bot-targets">${rows}</ul>` : html`<p class="sub">${T('Активов пока нет')}</p>`;
  const hint = T('Тикер, например SOL');
  const adding = html`<div class="bot-beside bot-coin"><div class="in"><input name="ticker" placeholder="${hint}" aria-label="${hint}" autocapitalize="characters" autocomplete="off"></div><button type="button" class="btn" data-add>${T('Добавить')}</button></div>`;
  const note = T(
    'Веса внутри категории: бот покупает и продаёт её активы в этих долях. Цены — дневные свечи MEXC к USDT.',
  );
  return html`<div class="bot-form">${list}${adding}<p class="bot-note">${note}</p></div>`;
}

/** Edits a copy of the category's assets. `onSave` receives this copy without the assets whose weight is 0. */
export function openCategoryAssetsSheet(category: RebalanceCategory, onSave: (assets: WeightedAsset[]) => void): void {
  const assets = deepCopy(category.assets);
  const sheet = openSheet({
    title: T('Активы: {c}', { c: T(category.name) }),
    body: renderAssetList(assets),
    buttons: [{ text: T('Сохранить'), cls: 'primary', onClick: saveAssets }],
  });
  const input = (name: string) => $<HTMLInputElement>(`[name="${name}"]`, sheet.body);

  function readWeights(): void {
    for (const [index, asset] of assets.entries()) {
      const text = input(`w${index}`)?.value.trim();
      // An unreadable weight leaves the old one, so that a typing error doesn't remove the coin.
      asset.w = text ? parseNonNegativeNumberOr(parseTypedNumber(text), asset.w) : 0;
    }
  }

  function change(edit: () => void): void {
    readWeights();
    edit();
    setInnerHtml(sheet.body, renderAssetList(assets));
  }

  function add(): void {
    const ticker = getTickerOfTypedCoin(input('ticker')?.value ?? '');
    if (!ticker) return;
    const entry = createWeightedAsset(ticker, Math.round(100 / (assets.length + 1)));
    if (assets.some((asset) => asset.ticker === ticker || asset.sym === entry.sym))
      return void toast(T('Уже есть'), 'err');
    change(() => assets.push(entry));
    input('ticker')?.focus();
  }

  function saveAssets(): void {
    readWeights();
    onSave(assets.filter(({ w }) => w > 0));
    sheet.close();
  }

  bindClickHandlers(sheet.body, { add, remove: (index) => change(() => assets.splice(Number(index), 1)) });
  sheet.body.addEventListener('keydown', (event) => {
    // Without this, Enter would save the sheet without the coin that was just typed.
    if (event.key !== 'Enter' || event.target !== input('ticker') || !input('ticker')?.value) return;
    event.preventDefault();
    event.stopPropagation();
    add();
  });
}

import { engine } from '../../diary/engine';
import type { Asset } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { renderAssetIcon, icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { openAssetForm } from './asset-form';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { formatMoney } from '../../foundation/text/money';
import { findClosestTarget } from '../../foundation/ui/click-delegation';

function renderRow(asset: Asset): Markup {
  const { id, ticker, name, cat, kind, sym, archived } = asset;
  const source = kind === 'cash' ? formatMoney(1, 'USD', { dec: 0 }) : sym;
  return html`<button type="button" class="row as" data-asset="${id}">${renderAssetIcon(asset)}
    <span><span class="row-t"><span class="ell">${ticker}</span>${archived && html`<span class="badge">${T('архив')}</span>`}</span>
      <span class="row-s ell">${[name, T(cat), source].filter(Boolean).join(' · ')}</span></span>${icon('chevR')}</button>`;
}

/** Opens the list of all assets of the diary, including archived ones. */
export function openAssetList(): void {
  const assets = engine.get()?.assets ?? [];
  const sheet = openSheet({
    title: T('Активы'),
    body: html`<div class="rows">${assets.map(renderRow)}</div>`,
    buttons: [
      {
        text: T('Новый актив'),
        cls: 'primary',
        icon: 'plus',
        onClick: (self) => {
          self.close();
          openAssetForm();
        },
      },
    ],
  });
  sheet.body.addEventListener('click', (event) => {
    const id = findClosestTarget(event, '[data-asset]')?.dataset['asset'];
    if (!id) return;
    sheet.close();
    openAssetForm(id);
  });
}

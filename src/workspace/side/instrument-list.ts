/**
 * Lists the portfolio's assets and the instruments of the quote list. A click on a row opens the instrument's chart.
 */
import { T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import { renderPercentChange } from '../kit/price-change';
import { throttleUpdates, getTabOptionsFromClick } from '../kit/events';
import { findClosestTarget } from '../../foundation/ui/click-delegation';
import { type InstrumentInfo, getInstrumentPriceTextAndChange } from '../tabs/instrument-info';
import {
  type InstrumentGroup,
  listChartableAssetsAndQuotes,
  findAssetOrQuoteByCellKey,
} from '../tabs/assets-and-quotes';
import type { SidePanelHost, CreateSidePanelContent } from './types';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';
import { vibrate } from '../../foundation/ui/elements';

/**
 * Opens an instrument when its row is clicked. The row's attribute `data-opens` must contain the instrument's `key`.
 */
export function openInstrumentOnRowClick(listElement: HTMLElement, tab: SidePanelHost): void {
  listElement.addEventListener('click', (event) => {
    const request = findAssetOrQuoteByCellKey(findClosestTarget(event, '[data-opens]')?.dataset['opens'] ?? '');
    if (!request) return;
    vibrate();
    tab.open(request, getTabOptionsFromClick(event));
  });
}

export function renderNoInstrumentsNote(): Markup {
  return html`<p class="term-note">${T('В портфеле пока нет активов с графиком.')}</p>`;
}

function renderInstrumentRow(instrument: InstrumentInfo, isActive: boolean): Markup {
  const { text, ch } = getInstrumentPriceTextAndChange(instrument);
  return html`<button type="button" class="ts-row ${isActive && 'on'}" data-opens="${instrument.key}" aria-current="${String(isActive)}">${instrument.coin()}
    <span><b class="ell">${instrument.title}</b><small class="ell">${instrument.name}</small></span><span><b class="num">${text}</b>${renderPercentChange(ch)}</span></button>`;
}

function renderInstrumentGroups(groups: readonly InstrumentGroup[], activeKey: string): Markup {
  if (groups.length === 0) return renderNoInstrumentsNote();
  const group = ({ title, rows }: InstrumentGroup): Markup =>
    html`<h3 class="term-sec">${title}</h3>${rows.map((instrument) => renderInstrumentRow(instrument, instrument.key === activeKey))}`;
  return html`${groups.map(group)}<p class="term-note">${T('Нажатие меняет график. Ctrl + нажатие — в новой вкладке.')}</p>`;
}

export const createInstrumentList: CreateSidePanelContent = (host, charts, disposables) => {
  const draw = (): unknown =>
    reconcileHtml(host, renderInstrumentGroups(listChartableAssetsAndQuotes(), charts.getActiveCell().meta.key));
  openInstrumentOnRowClick(host, charts);
  draw();
  return { onActiveChartChange: draw, updatePrices: throttleUpdates(disposables, draw) };
};

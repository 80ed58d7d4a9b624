/** A list of the portfolio's assets and the quote list. A click opens the instrument's chart. */
import { T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import { renderChange } from '../kit/change';
import { throttleTicks, getOpenOptions } from '../kit/events';
import { closestTarget } from '../../foundation/ui/click-delegation';
import { type InstrumentInfo, priceOf } from '../tabs/instrument-info';
import { type OwnInstrumentGroup, getOwnInstruments, findOpenRequest } from '../tabs/own-instruments';
import type { SidePanelHost, CreateSidePanelContent } from './types';
import { renew } from '../../foundation/ui/reconcile-html';
import { haptic } from '../../foundation/ui/elements';

/** Opens an instrument when its row is clicked. `data-opens` has the key of the chart cell. */
export function openRowsOnClick(host: HTMLElement, charts: SidePanelHost): void {
  host.addEventListener('click', (event) => {
    const request = findOpenRequest(closestTarget(event, '[data-opens]')?.dataset['opens'] ?? '');
    if (!request) return;
    haptic();
    charts.open(request, getOpenOptions(event));
  });
}

export function renderNoCharts(): Markup {
  return html`<p class="term-note">${T('В портфеле пока нет активов с графиком.')}</p>`;
}

function row(instrument: InstrumentInfo, isActive: boolean): Markup {
  const { text, ch } = priceOf(instrument);
  return html`<button type="button" class="ts-row ${isActive && 'on'}" data-opens="${instrument.key}" aria-current="${String(isActive)}">${instrument.coin()}
    <span><b class="ell">${instrument.title}</b><small class="ell">${instrument.name}</small></span><span><b class="num">${text}</b>${renderChange(ch)}</span></button>`;
}

function listMarkup(groups: readonly OwnInstrumentGroup[], activeKey: string): Markup {
  if (groups.length === 0) return renderNoCharts();
  const group = ({ title, rows }: OwnInstrumentGroup): Markup =>
    html`<h3 class="term-sec">${title}</h3>${rows.map((instrument) => row(instrument, instrument.key === activeKey))}`;
  return html`${groups.map(group)}<p class="term-note">${T('Нажатие меняет график. Ctrl + нажатие — в новой вкладке.')}</p>`;
}

export const createInstrumentList: CreateSidePanelContent = (host, charts, disposables) => {
  const draw = (): unknown => renew(host, listMarkup(getOwnInstruments(), charts.active().meta.key));
  openRowsOnClick(host, charts);
  draw();
  return { follow: draw, live: throttleTicks(disposables, draw) };
};

/** The portfolio's assets and the quote list, each a press away from its chart. */
import { T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import { changeMark } from '../kit/change';
import { paced, placeFor } from '../kit/events';
import { closestTarget } from '../../foundation/ui/click-delegation';
import { type Meta, priceOf } from '../tabs/meta';
import { type OwnGroup, ownInstruments, requestOf } from '../tabs/own-instruments';
import type { Charts, StartMode } from './types';
import { renew } from '../../foundation/ui/reconcile-html';
import { haptic } from '../../foundation/ui/elements';

/** Rows carry the key of the cell that they would open. */
export function openRows(host: HTMLElement, charts: Charts): void {
  host.addEventListener('click', (event) => {
    const request = requestOf(closestTarget(event, '[data-opens]')?.dataset['opens'] ?? '');
    if (!request) return;
    haptic();
    charts.open(request, placeFor(event));
  });
}

export function noCharts(): Markup {
  return html`<p class="term-note">${T('В портфеле пока нет активов с графиком.')}</p>`;
}

function row(meta: Meta, on: boolean): Markup {
  const { text, ch } = priceOf(meta);
  return html`<button type="button" class="ts-row ${on && 'on'}" data-opens="${meta.key}" aria-current="${String(on)}">${meta.coin()}
    <span><b class="ell">${meta.title}</b><small class="ell">${meta.name}</small></span><span><b class="num">${text}</b>${changeMark(ch)}</span></button>`;
}

function listMarkup(groups: readonly OwnGroup[], active: string): Markup {
  if (groups.length === 0) return noCharts();
  const group = ({ title, rows }: OwnGroup): Markup =>
    html`<h3 class="term-sec">${title}</h3>${rows.map((meta) => row(meta, meta.key === active))}`;
  return html`${groups.map(group)}<p class="term-note">${T('Нажатие меняет график. Ctrl + нажатие — в новой вкладке.')}</p>`;
}

export const listMode: StartMode = (host, charts, life) => {
  const draw = (): unknown => renew(host, listMarkup(ownInstruments(), charts.active().meta.key));
  openRows(host, charts);
  draw();
  return { follow: draw, live: paced(life, draw) };
};

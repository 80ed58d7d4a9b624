/** The elements over the indicator panes: each pane's header, and a handle on the border above it. */
import { i18n, T } from '../../foundation/i18n';
import { html, type Markup, setInnerHtml } from '../../foundation/text/markup';
import { MIN_PANE_HEIGHT, computePaneGeometry } from '../indicators/pane-layout';
import { getStudyName, getStudyParams } from '../indicators/study-params';
import type { ChartStudyState } from '../indicators/types';
import { getVisibleStudyValues } from '../indicators/study-values';
import { formatWithAdaptiveDecimals } from '../model/short-numbers';
import type { Candle, ChartLayout } from '../model/types';
import { renderStudyLabel } from './study-legend';
import { PaneBorders } from './pane-borders';
import { renderStudyButtons } from './study-buttons';
import { $$, setText, createElementFromMarkup } from '../../foundation/ui/elements';

function renderPaneControls(id: string, index: number): Markup {
  const name = getStudyName(id);
  const label = index === 0 ? T('Изменить высоту панелей индикаторов') : T('Изменить высоту панели {name}', { name });
  return html`<div class="cki-pane-head" data-cki-head="${id}" title="${name}">${renderStudyLabel(id)}${renderStudyButtons(id, false)}</div>
    <div class="cki-split" data-cki-split="${index}" role="separator" tabindex="0" aria-orientation="horizontal"
      aria-valuemin="0" aria-valuemax="100" aria-label="${label}" title="${T('Перетащите границу; двойное нажатие — сброс')}"></div>`;
}

function positionElement(element: HTMLElement, left: number, top: number, width: number): void {
  Object.assign(element.style, { left: `${left}px`, top: `${top}px`, width: `${Math.max(0, width)}px` });
}

export class PaneControls {
  private readonly el = createElementFromMarkup(html`<div class="cki-pane-controls" hidden></div>`);
  private readonly borders: PaneBorders;
  private builtKey = '';
  private layoutKey = '';

  constructor(private readonly host: ChartStudyState) {
    this.borders = new PaneBorders(host, this.el);
    host.chart.el.append(this.el);
  }

  sync(layout: ChartLayout | null, points: Candle[] = [], candleIndex = 0): void {
    const rows = layout && layout.paneH >= 1 ? computePaneGeometry(this.host.key, layout) : [];
    this.build(rows.map(({ id }) => id));
    if (!layout || rows.length === 0) return;

    const all = getVisibleStudyValues(this.host, points);
    const figures = this.el.querySelectorAll('b');
    rows.forEach(({ id }, index) => {
      const figure = all.get(id)?.main?.[candleIndex];
      setText(figures[index], figure == null ? '—' : formatWithAdaptiveDecimals(figure));
    });

    const { padL, padT, plotW, plotH, paneH } = layout;
    const newLayoutKey = [this.builtKey, padL, padT, plotW, plotH, paneH, ...rows.map(({ top }) => top)].join();
    if (newLayoutKey === this.layoutKey) return;
    this.layoutKey = newLayoutKey;
    const isTooLow = rows.some(({ height }) => height < MIN_PANE_HEIGHT);
    const [heads, handles] = [$$('.cki-pane-head', this.el), $$('.cki-split', this.el)];
    rows.forEach(({ top }, index) => {
      const [head, handle] = [heads[index], handles[index]];
      if (!head || !handle) return;
      positionElement(head, padL + 5, top + 3, plotW - 10);
      positionElement(handle, padL, top - 5, plotW);
      head.hidden = isTooLow;
      handle.hidden = isTooLow && index > 0;
      handle.setAttribute('aria-valuenow', String(Math.round(((top - padT) / Math.max(1, plotH + paneH)) * 100)));
    });
  }

  destroy(): void {
    this.borders.cancel();
    this.el.remove();
  }

  /** Creates the elements again only if their content has changed, so that buttons keep their hover state and focus. */
  private build(ids: readonly string[]): void {
    const set = [i18n.wording, ...ids.map((id) => `${id} ${getStudyName(id)} ${getStudyParams(id).color}`)].join('|');
    if (set === this.builtKey) return;
    this.builtKey = set;
    this.layoutKey = '';
    this.borders.finish();
    this.el.hidden = ids.length === 0;
    setInnerHtml(this.el, html`${ids.map(renderPaneControls)}`);
  }
}

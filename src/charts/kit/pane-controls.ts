/** The elements over the indicator panes: each pane's header, and a handle on the border above it. */
import { i18n, T } from '../../foundation/i18n';
import { html, type Markup, setInnerHtml } from '../../foundation/text/markup';
import { MIN_PANE_HEIGHT, paneGeometry } from '../indicators/pane-layout';
import { studyName, studyParams } from '../indicators/study-params';
import type { StudyHost } from '../indicators/types';
import { values } from '../indicators/values';
import { fmtV } from '../model/short-numbers';
import type { Candle, ChartLayout } from '../model/types';
import { renderStudyLabel } from './study-labels';
import { PaneBorders } from './pane-borders';
import { studyActions } from './study-buttons';
import { $$, setText, el } from '../../foundation/ui/elements';

function controlsOf(id: string, index: number): Markup {
  const name = studyName(id);
  const label = index === 0 ? T('Изменить высоту панелей индикаторов') : T('Изменить высоту панели {name}', { name });
  return html`<div class="cki-pane-head" data-cki-head="${id}" title="${name}">${renderStudyLabel(id)}${studyActions(id, false)}</div>
    <div class="cki-split" data-cki-split="${index}" role="separator" tabindex="0" aria-orientation="horizontal"
      aria-valuemin="0" aria-valuemax="100" aria-label="${label}" title="${T('Перетащите границу; двойное нажатие — сброс')}"></div>`;
}

function place(element: HTMLElement, left: number, top: number, width: number): void {
  Object.assign(element.style, { left: `${left}px`, top: `${top}px`, width: `${Math.max(0, width)}px` });
}

export class PaneControls {
  private readonly el = el(html`<div class="cki-pane-controls" hidden></div>`);
  private readonly splits: PaneBorders;
  private builtFor = '';
  private placedFor = '';

  constructor(private readonly host: StudyHost) {
    this.splits = new PaneBorders(host, this.el);
    host.chart.el.append(this.el);
  }

  sync(layout: ChartLayout | null, points: Candle[] = [], candleIndex = 0): void {
    const rows = layout && layout.paneH >= 1 ? paneGeometry(this.host.key, layout) : [];
    this.build(rows.map(({ id }) => id));
    if (!layout || rows.length === 0) return;

    const all = values(this.host, points);
    const figures = this.el.querySelectorAll('b');
    rows.forEach(({ id }, index) => {
      const figure = all.get(id)?.main?.[candleIndex];
      setText(figures[index], figure == null ? '—' : fmtV(figure));
    });

    const { padL, padT, plotW, plotH, paneH } = layout;
    const newLayoutKey = [this.builtFor, padL, padT, plotW, plotH, paneH, ...rows.map(({ top }) => top)].join();
    if (newLayoutKey === this.placedFor) return;
    this.placedFor = newLayoutKey;
    const isTooLow = rows.some(({ height }) => height < MIN_PANE_HEIGHT);
    const [heads, handles] = [$$('.cki-pane-head', this.el), $$('.cki-split', this.el)];
    rows.forEach(({ top }, index) => {
      const [head, handle] = [heads[index], handles[index]];
      if (!head || !handle) return;
      place(head, padL + 5, top + 3, plotW - 10);
      place(handle, padL, top - 5, plotW);
      head.hidden = isTooLow;
      handle.hidden = isTooLow && index > 0;
      handle.setAttribute('aria-valuenow', String(Math.round(((top - padT) / Math.max(1, plotH + paneH)) * 100)));
    });
  }

  destroy(): void {
    this.splits.cancel();
    this.el.remove();
  }

  /** Creates the elements again only if the panes have changed, so that buttons keep their hover state and focus. */
  private build(ids: readonly string[]): void {
    const set = [i18n.wording, ...ids.map((id) => `${id} ${studyName(id)} ${studyParams(id).color}`)].join('|');
    if (set === this.builtFor) return;
    this.builtFor = set;
    this.placedFor = '';
    this.splits.finish();
    this.el.hidden = ids.length === 0;
    setInnerHtml(this.el, html`${ids.map(controlsOf)}`);
  }
}

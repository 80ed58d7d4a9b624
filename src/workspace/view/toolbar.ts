/** The toolbar above the charts. Buttons that concern a single chart refer to the active one. */
import { countUnreadAlerts } from '../../alerts/firing/alert-history';
import { listEnabledStudies } from '../../charts/indicators/enabled-studies';
import { ICON_REPLAY, ICON_TRADE, renderChartTypeButtons } from '../../charts/widgets/chart-controls';
import { LINE_COLOURS } from '../../charts/widgets/annotations/reference-lines';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { TAB_LAYOUTS } from '../tabs/tab-layouts';
import { getWorkspaceState } from '../tabs/workspace-state';
import type { LayoutId, WorkspaceTab } from '../tabs/types';
import type { ChartCellView } from './chart-cell-view';
import { isReplayActiveOrStarting, getAllowedTradingTools } from './trading-tools';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';

type IconRectangle = readonly [x: number, y: number, width: number, height: number];

const [LEFT, RIGHT]: [IconRectangle, IconRectangle] = [
  [3, 4, 7.5, 16],
  [13.5, 4, 7.5, 16],
];
const splitVertically = ([x, , width]: IconRectangle): IconRectangle[] => [4, 13.5].map((y) => [x, y, width, 6.5]);
const STUDIES_ICON_PATH = 'M3 11c3-9 6-9 9-3s6 5 9-3M4 20v-3M9.3 20v-5M14.7 20v-3M20 20v-6';
const WHOLE_AREA: IconRectangle = [3, 4, 18, 16];
const LAYOUT_ICONS: Readonly<Record<LayoutId, readonly IconRectangle[]>> = {
  '1': [WHOLE_AREA],
  '2h': [LEFT, RIGHT],
  '2v': splitVertically(WHOLE_AREA),
  '3': [LEFT, ...splitVertically(RIGHT)],
  '4': [...splitVertically(LEFT), ...splitVertically(RIGHT)],
};

function renderLayoutIcon(rectangles: readonly IconRectangle[], path = ''): Markup {
  const frames = rectangles.map(([x, y, w, h]) => html`<rect x="${x}" y="${y}" width="${w}" height="${h}" rx="1.5"/>`);
  return html`<svg class="ic tb-drawn" viewBox="0 0 24 24" aria-hidden="true">${frames}<path d="${path}"/></svg>`;
}

interface ToolbarButton {
  picture: Markup;
  title: string;
  /** A text beside the icon, if there is enough space. */
  label?: string;
  on?: boolean;
  count?: MarkupPart;
}

function renderToolbarButton(name: string, { picture, title, label, on, count }: ToolbarButton): Markup {
  const pressed = on !== undefined && html`aria-pressed="${String(on)}"`;
  return html`<button type="button" class="tb" data-${name} title="${title}" aria-label="${label ?? title}" ${pressed}>${picture}${label && html`<span>${label}</span>`}${count ? html`<i class="badge cnt num">${count}</i>` : ''}</button>`;
}

function renderChartButtons({ widget }: ChartCellView): MarkupPart[] {
  const unreadAlerts = countUnreadAlerts();
  const averageIcon = html`<i class="tb-avg" style="--c:${LINE_COLOURS.average}"></i>`;
  return [
    renderChartTypeButtons(widget.state.type, 'wtype'),
    renderToolbarButton('wstudies', {
      picture: renderLayoutIcon([], STUDIES_ICON_PATH),
      title: T('Индикаторы'),
      label: T('Индикаторы'),
      count: listEnabledStudies().length,
    }),
    (widget.avgFn?.() ?? 0) > 0 &&
      renderToolbarButton('wavg', {
        picture: averageIcon,
        title: T('Средняя цена покупки'),
        label: T('Ср. цена'),
        on: widget.state.avg,
      }),
    renderToolbarButton('wbell', {
      picture: icon('bell'),
      title: T('Оповещения'),
      count: unreadAlerts > 9 ? '9+' : unreadAlerts,
    }),
  ];
}

function renderTradingButtons({ widget }: ChartCellView): MarkupPart[] {
  const { sim, demo, bot } = getAllowedTradingTools();
  return [
    sim &&
      renderToolbarButton('wsim', {
        picture: ICON_REPLAY,
        title: T('Симулятор торговли: торговля на прошлых барах'),
        label: T('Симулятор торговли'),
        on: isReplayActiveOrStarting(widget),
      }),
    demo &&
      renderToolbarButton('wdemo', {
        picture: ICON_TRADE,
        title: T('Демотрейдинг: торговля демо-деньгами по живым ценам'),
        label: T('Демотрейдинг'),
        on: getWorkspaceState().trade,
      }),
    bot &&
      renderToolbarButton('wbot', {
        picture: icon('bot'),
        title: T('Бот ликвидаций: вход по сигналу индикатора ликвидаций'),
        label: T('Бот'),
      }),
  ];
}

function renderLayoutButtons({ lay }: WorkspaceTab): Markup {
  const buttons = TAB_LAYOUTS.map(
    ({ id, name }) =>
      html`<button type="button" class="${id === lay && 'active'}" data-wlay="${id}" aria-pressed="${String(id === lay)}" aria-label="${T(name)}" title="${T(name)}">${renderLayoutIcon(LAYOUT_ICONS[id])}</button>`,
  );
  return html`<div class="seg quiet" role="group" aria-label="${T('Раскладка графиков')}">${buttons}</div>`;
}

export function drawWorkspaceToolbar(toolbarElement: HTMLElement, tab: WorkspaceTab, activeChart: ChartCellView): void {
  const { meta } = activeChart;
  const panel = {
    picture: renderLayoutIcon([WHOLE_AREA], 'M15 4v16'),
    title: T('Панель актива'),
    on: getWorkspaceState().side !== 'off',
  };
  reconcileHtml(
    toolbarElement,
    html`<button type="button" class="tb tb-name" data-wsearch title="${T('Сменить инструмент')}">${meta.coin()}<b class="ell">${meta.title}</b><small class="ell">${meta.name}</small>${icon('chevD')}</button>
      <div class="tb-set">${renderChartButtons(activeChart)}</div><div class="tb-set">${renderTradingButtons(activeChart)}</div>
      <div class="tb-set tb-end">${renderToolbarButton('wshot', { picture: icon('image'), title: T('Снимок графика') })}${renderLayoutButtons(tab)}${renderToolbarButton('wside', panel)}</div>`,
  );
}

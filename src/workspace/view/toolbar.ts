/** The toolbar above the charts. Its buttons refer to the active chart. */
import { unread } from '../../alerts/firing/history';
import { studies } from '../../charts/indicators/enabled-studies';
import { ICON_REPLAY, ICON_TRADE, renderChartTypeButtons } from '../../charts/widgets/chart-controls';
import { LINE_COLOURS } from '../../charts/widgets/notes/lines';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { LAYS } from '../tabs/layouts';
import { workspace } from '../tabs/state';
import type { LayoutId, WorkspaceTab } from '../tabs/types';
import type { ChartCellView } from './chart-cell-view';
import { isInReplay, getAllowedTradingTools } from './trading';
import { renew } from '../../foundation/ui/reconcile-html';

type Box = readonly [x: number, y: number, width: number, height: number];

const [LEFT, RIGHT]: [Box, Box] = [
  [3, 4, 7.5, 16],
  [13.5, 4, 7.5, 16],
];
const halves = ([x, , width]: Box): Box[] => [4, 13.5].map((y) => [x, y, width, 6.5]);
const WAVES = 'M3 11c3-9 6-9 9-3s6 5 9-3M4 20v-3M9.3 20v-5M14.7 20v-3M20 20v-6';
const WHOLE: Box = [3, 4, 18, 16];
const BOXES: Readonly<Record<LayoutId, readonly Box[]>> = {
  '1': [WHOLE],
  '2h': [LEFT, RIGHT],
  '2v': halves(WHOLE),
  '3': [LEFT, ...halves(RIGHT)],
  '4': [...halves(LEFT), ...halves(RIGHT)],
};

function drawn(rectangles: readonly Box[], path = ''): Markup {
  const frames = rectangles.map(([x, y, w, h]) => html`<rect x="${x}" y="${y}" width="${w}" height="${h}" rx="1.5"/>`);
  return html`<svg class="ic tb-drawn" viewBox="0 0 24 24" aria-hidden="true">${frames}<path d="${path}"/></svg>`;
}

interface Button {
  picture: Markup;
  title: string;
  /** A text beside the icon, if there is enough space. */
  label?: string;
  on?: boolean;
  count?: MarkupPart;
}

function button(name: string, { picture, title, label, on, count }: Button): Markup {
  const pressed = on !== undefined && html`aria-pressed="${String(on)}"`;
  return html`<button type="button" class="tb" data-${name} title="${title}" aria-label="${label ?? title}" ${pressed}>${picture}${label && html`<span>${label}</span>`}${count ? html`<i class="badge cnt num">${count}</i>` : ''}</button>`;
}

function chartButtons({ widget }: ChartCellView): MarkupPart[] {
  const unreadAlerts = unread();
  const averageIcon = html`<i class="tb-avg" style="--c:${LINE_COLOURS.average}"></i>`;
  return [
    renderChartTypeButtons(widget.state.type, 'wtype'),
    button('wstudies', {
      picture: drawn([], WAVES),
      title: T('Индикаторы'),
      label: T('Индикаторы'),
      count: studies().length,
    }),
    (widget.avgFn?.() ?? 0) > 0 &&
      button('wavg', {
        picture: averageIcon,
        title: T('Средняя цена покупки'),
        label: T('Ср. цена'),
        on: widget.state.avg,
      }),
    button('wbell', { picture: icon('bell'), title: T('Оповещения'), count: unreadAlerts > 9 ? '9+' : unreadAlerts }),
  ];
}

function tradingButtons({ widget }: ChartCellView): MarkupPart[] {
  const { sim, demo, bot } = getAllowedTradingTools();
  return [
    sim &&
      button('wsim', {
        picture: ICON_REPLAY,
        title: T('Симулятор торговли: торговля на прошлых барах'),
        label: T('Симулятор торговли'),
        on: isInReplay(widget),
      }),
    demo &&
      button('wdemo', {
        picture: ICON_TRADE,
        title: T('Демотрейдинг: торговля демо-деньгами по живым ценам'),
        label: T('Демотрейдинг'),
        on: workspace().trade,
      }),
    bot &&
      button('wbot', {
        picture: icon('bot'),
        title: T('Бот ликвидаций: вход по сигналу индикатора ликвидаций'),
        label: T('Бот'),
      }),
  ];
}

function layoutButtons({ lay }: WorkspaceTab): Markup {
  const buttons = LAYS.map(
    ({ id, name }) =>
      html`<button type="button" class="${id === lay && 'active'}" data-wlay="${id}" aria-pressed="${String(id === lay)}" aria-label="${T(name)}" title="${T(name)}">${drawn(BOXES[id])}</button>`,
  );
  return html`<div class="seg quiet" role="group" aria-label="${T('Раскладка графиков')}">${buttons}</div>`;
}

export function drawToolbar(host: HTMLElement, tab: WorkspaceTab, active: ChartCellView): void {
  const { meta } = active;
  const panel = { picture: drawn([WHOLE], 'M15 4v16'), title: T('Панель актива'), on: workspace().side !== 'off' };
  renew(
    host,
    html`<button type="button" class="tb tb-name" data-wsearch title="${T('Сменить инструмент')}">${meta.coin()}<b class="ell">${meta.title}</b><small class="ell">${meta.name}</small>${icon('chevD')}</button>
      <div class="tb-set">${chartButtons(active)}</div><div class="tb-set">${tradingButtons(active)}</div>
      <div class="tb-set tb-end">${button('wshot', { picture: icon('image'), title: T('Снимок графика') })}${layoutButtons(tab)}${button('wside', panel)}</div>`,
  );
}

/** A chart with the value of each category, or of each asset, over time. */
import { conv } from '../../../app/kit/format-money';
import { categoriesOn } from '../../../app/pages/tabs';
import { create } from '../../../charts/chart';
import type { ChartData, Value, ViewOptions } from '../../../charts/model/types';
import { fullscreenChart } from '../../../charts/widgets/fullscreen';
import { engine } from '../../../diary/engine';
import type { DayView } from '../../../diary/types';
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { type Color, sanitizeColor } from '../../../foundation/pictures/colors';
import { html, type Markup, setInnerHtml } from '../../../foundation/text/markup';
import { byTf, type DayPoint, ends } from '../figures/buckets';
import {
  listAssetLines,
  listCategoryLines,
  type AvailableLines,
  selectVisibleLines,
  getLineName,
} from '../figures/line-set';
import type { AnalyticsCard, AnalyticsData, CardContext } from '../parts/card';
import { cardTf, saveAnalyticsSetting, getListSetting, getAnalyticsSetting } from '../parts/card-settings';
import { bindSettingButtons, renderControls, periodDrop, tfBar } from '../parts/controls';
import { getAssetColor, getAssetLabel, openCardFilter } from '../parts/filter-sheet';
import { renderChangeRow, fmtCur, renderScrollList, renderEmptyNote } from '../parts/pieces';
import { plot, PLOT_PLACEHOLDER, withTimeframe, viewFor } from '../parts/plot';
import { haptic, $ } from '../../../foundation/ui/elements';
import { seg } from '../../../foundation/ui/choices';
import { dayStartMs } from '../../../foundation/time/days';

interface Look {
  name: string;
  /** The longer name that the filter shows. */
  label: string;
  color: Color;
  width: number;
}

/** What differs between the chart of categories and the chart of assets. */
interface Mode {
  /** The setting that stores which lines are selected. */
  key: 'catsShown' | 'assetsShown';
  words: Record<'title' | 'current' | 'all' | 'now' | 'past' | 'mark', string>;
  lines(dayViews: readonly DayView[], currentView: DayView | null): AvailableLines;
  look(name: string): Look;
  worth(view: DayView, name: string): number | undefined;
}

const CATEGORIES: Mode = {
  key: 'catsShown',
  words: {
    title: 'Динамика категорий',
    current: 'Текущие категории',
    all: 'Все категории',
    now: 'Категории сейчас',
    past: 'Прошлые категории',
    mark: 'прошлая',
  },
  lines: (dayViews, currentView) => listCategoryLines(dayViews, currentView?.cats),
  look: (name) => ({ name: T(name), label: T(name), color: sanitizeColor(engine.catColor(name)), width: 1.8 }),
  worth: (view, name) => view.cats?.[name],
};

const ASSETS: Mode = {
  key: 'assetsShown',
  words: {
    title: 'Динамика активов',
    current: 'Текущие активы',
    all: 'Все активы',
    now: 'Активы сейчас',
    past: 'Прошлые активы',
    mark: 'прошлый',
  },
  lines(dayViews, currentView) {
    const ids = engine.get()?.assets.flatMap((asset) => (engine.isStable(asset) ? [] : asset.id));
    return listAssetLines(dayViews, currentView?.a, ids ?? []);
  },
  look(id) {
    const asset = engine.asset(id);
    return {
      name: asset?.ticker ?? id,
      label: asset ? getAssetLabel(asset) : id,
      color: getAssetColor(asset),
      width: 1.4,
    };
  },
  worth: (view, id) => view.a?.[id]?.v,
};

function catsMode(): Mode {
  return categoriesOn() && getAnalyticsSetting('catsMode') !== 'assets' ? CATEGORIES : ASSETS;
}

function catSeries({ all: dayViews, live }: AnalyticsData): AvailableLines & { mode: Mode; shown: string[] } {
  const mode = catsMode();
  const availableLines = mode.lines(dayViews, live ?? engine.lastClosed());
  return { ...availableLines, mode, shown: selectVisibleLines(availableLines, getListSetting(mode.key)) };
}

function catFilter(data: AnalyticsData, rebuild: () => void): void {
  const { mode, current, past, shown } = catSeries(data);
  const { words: phrases } = mode;
  const createOptions = (keys: readonly string[]) => keys.map((key) => ({ key, ...mode.look(getLineName(key)) }));
  openCardFilter({
    title: 'Что показать на графике',
    presets: [
      [phrases.current, current],
      [phrases.all, [...current, ...past]],
      ['Снять всё', []],
    ],
    sections: [
      { title: phrases.now, ticks: createOptions(current) },
      { title: phrases.past, ticks: createOptions(past), mark: phrases.mark },
    ],
    ticked: shown,
    apply(selectedKeys) {
      saveAnalyticsSetting(mode.key, [...selectedKeys]);
      rebuild();
    },
  });
}

type Line = Look & { points: DayPoint[] };

interface Drawn {
  lines: Line[];
  /** Whether there are lines to choose from, but the user has selected none. */
  cleared: boolean;
}

/**
 * Prepares the lines in small steps, because the first access to a closed day's assets computes them, which takes long.
 */
function* linesOf(data: AnalyticsData): Generator<unknown, Drawn> {
  const { all: dayViews, cur: currency } = data;
  for (const view of dayViews) yield catsMode().worth(view, '');
  const { mode, shown, current, past } = catSeries(data);
  const days = dayViews.map((view) => ({ view, t: dayStartMs(view.d), rate: conv(1, view, currency) }));
  const lines: Line[] = [];
  // The points are created line by line, so that the points of one line lie together in memory and are drawn much
  // faster.
  for (const name of shown.map(getLineName)) {
    yield;
    const points = days.map(({ view, t, rate }): DayPoint => {
      const dollars = mode.worth(view, name);
      return { d: view.d, t, v: dollars === undefined || rate === null ? null : dollars * rate };
    });
    lines.push({ ...mode.look(name), points });
  }
  return { lines, cleared: shown.length === 0 && current.length + past.length > 0 };
}

function summary(lines: readonly Line[], { period, cur: currency }: CardContext): Markup | false {
  const rows = lines.flatMap((line) => {
    const change = ends(line.points, period.from, period.to);
    return change ? renderChangeRow(line, change, fmtCur(currency)) : [];
  });
  const openAttribute = getAnalyticsSetting('catsSumOpen') === true && html`open`;
  return (
    rows.length > 0 &&
    html`<details class="an-fold" ${openAttribute}><summary class="link">${T('За период')}${icon('chevD')}</summary>
      ${renderScrollList(rows)}</details>`
  );
}

function rememberFold(body: HTMLElement): void {
  const details = $<HTMLDetailsElement>('.an-fold', body);
  details?.addEventListener('toggle', () => {
    if (details.open !== (getAnalyticsSetting('catsSumOpen') === true))
      saveAnalyticsSetting('catsSumOpen', details.open);
  });
}

function showAlone(title: string, data: ChartData<Value>, view: ViewOptions): void {
  fullscreenChart(title, (container) => {
    const chart = create(container.appendChild(document.createElement('div')), { kind: 'lines', fullscreen: true });
    chart.set(data, view);
    return { redraw: () => chart.draw(), destroy: () => chart.destroy() };
  });
}

export const cats: AnalyticsCard<Drawn> = {
  id: 'cats',
  title: () => catsMode().words.title,
  fullscreen: true,
  filter: catFilter,
  prepare: linesOf,
  build(cardContext, { lines, cleared: isNothingSelected }) {
    const mode = catsMode();
    const timeframe = cardTf(cardContext.id);
    const modes = [
      ['cats', T('Категории')],
      ['assets', T('Активы')],
    ] as const;
    const modeBar = categoriesOn() && seg(modes, mode === ASSETS ? 'assets' : 'cats', 'choice');
    const content = isNothingSelected
      ? renderEmptyNote('Ничего не выбрано — откройте фильтр.')
      : html`${PLOT_PLACEHOLDER}${summary(lines, cardContext)}`;
    setInnerHtml(
      cardContext.body,
      html`${renderControls(tfBar(timeframe), modeBar, periodDrop(cardContext.period))}${content}`,
    );
    bindSettingButtons(cardContext, 'catsMode', haptic);
    rememberFold(cardContext.body);

    const formatAmount = fmtCur(cardContext.cur);
    const series = lines.map(({ name, color, width, points }) => ({
      name,
      color,
      width,
      points: byTf(points, timeframe),
    }));
    const data = withTimeframe(timeframe, { series, fmt: (value) => formatAmount(value) });
    const view = viewFor(cardContext.period);
    const chart = isNothingSelected ? null : plot(cardContext, data, view);
    return { redraw: () => chart?.draw(), fullscreen: () => showAlone(T(mode.words.title), data, view) };
  },
};

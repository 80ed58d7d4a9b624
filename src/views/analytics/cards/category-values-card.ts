/** A chart with the value of each category, or of each asset, over time. */
import { convertDollars } from '../../../app/kit/format-money';
import { areCategoriesEnabled } from '../../../app/pages/tabs';
import { createChart } from '../../../charts/chart';
import type { ChartData, ValuePoint, ViewOptions } from '../../../charts/model/types';
import { openChartInFullscreen } from '../../../charts/widgets/fullscreen-chart';
import { engine } from '../../../diary/engine';
import type { DayView } from '../../../diary/types';
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { type Color, sanitizeColor } from '../../../foundation/pictures/colors';
import { html, type Markup, setInnerHtml } from '../../../foundation/text/markup';
import { reduceToLastValuePerBucket, type DayPoint, getChangeInPeriod } from '../figures/buckets';
import {
  listAvailableAssetLines,
  listAvailableCategoryLines,
  type AvailableLines,
  selectVisibleChartLines,
  getCategoryNameOrAssetId,
  getSelectionToStore,
} from '../figures/available-lines';
import type { AnalyticsCard, AnalyticsData, CardContext } from '../parts/card';
import { getCardTimeframe, saveAnalyticsSetting, getListSetting, getAnalyticsSetting } from '../parts/card-settings';
import {
  bindSettingButtons,
  renderCardControls,
  renderPeriodDropdown,
  renderTimeframeButtons,
} from '../parts/controls';
import { getAssetColor, formatAssetTickerAndName, openCardFilter } from '../parts/filter-sheet';
import {
  renderPeriodChangeRow,
  createAmountFormatter,
  renderScrollList,
  renderNoDataMessage,
} from '../parts/figure-markup';
import {
  createCardChart,
  PLOT_PLACEHOLDER,
  addTimeframeToChartData,
  createChartViewForPeriod,
} from '../parts/card-chart';
import { vibrate, $ } from '../../../foundation/ui/elements';
import { renderSegmentedControl } from '../../../foundation/ui/choices';
import { getStartOfDay } from '../../../foundation/time/days';

interface LineStyle {
  name: string;
  /** The line's name in the filter. For an asset it is the ticker with the full name. */
  label: string;
  color: Color;
  width: number;
}

/** What differs between the chart of categories and the chart of assets. */
interface LineMode {
  /** The setting that stores which lines are selected. */
  settingName: 'catsShown' | 'assetsShown';
  phrases: Record<'title' | 'current' | 'all' | 'now' | 'past' | 'mark', string>;
  listLines(dayViews: readonly DayView[], currentView: DayView | null): AvailableLines;
  getLineStyle(name: string): LineStyle;
  getValue(view: DayView, name: string): number | undefined;
}

const CATEGORY_MODE: LineMode = {
  settingName: 'catsShown',
  phrases: {
    title: 'Динамика категорий',
    current: 'Текущие категории',
    all: 'Все категории',
    now: 'Категории сейчас',
    past: 'Прошлые категории',
    mark: 'прошлая',
  },
  listLines: (dayViews, currentView) => listAvailableCategoryLines(dayViews, currentView?.cats),
  getLineStyle: (name) => ({ name: T(name), label: T(name), color: sanitizeColor(engine.catColor(name)), width: 1.8 }),
  getValue: (view, name) => view.cats?.[name],
};

const ASSET_MODE: LineMode = {
  settingName: 'assetsShown',
  phrases: {
    title: 'Динамика активов',
    current: 'Текущие активы',
    all: 'Все активы',
    now: 'Активы сейчас',
    past: 'Прошлые активы',
    mark: 'прошлый',
  },
  listLines(dayViews, currentView) {
    const ids = engine.get()?.assets.flatMap((asset) => (engine.isStable(asset) ? [] : asset.id));
    return listAvailableAssetLines(dayViews, currentView?.a, ids ?? []);
  },
  getLineStyle(id) {
    const asset = engine.asset(id);
    return {
      name: asset?.ticker ?? id,
      label: asset ? formatAssetTickerAndName(asset) : id,
      color: getAssetColor(asset),
      width: 1.4,
    };
  },
  getValue: (view, id) => view.a?.[id]?.v,
};

function getLineMode(): LineMode {
  return areCategoriesEnabled() && getAnalyticsSetting('catsMode') !== 'assets' ? CATEGORY_MODE : ASSET_MODE;
}

function getLineChoice({ dayViews, live }: AnalyticsData): AvailableLines & { mode: LineMode; shown: string[] } {
  const mode = getLineMode();
  const availableLines = mode.listLines(dayViews, live ?? engine.lastClosed());
  return { ...availableLines, mode, shown: selectVisibleChartLines(availableLines, getListSetting(mode.settingName)) };
}

function openLineFilter(data: AnalyticsData, rebuild: () => void): void {
  const { mode, current, past, shown } = getLineChoice(data);
  const { phrases } = mode;
  const createOptions = (keys: readonly string[]) =>
    keys.map((key) => ({ key, ...mode.getLineStyle(getCategoryNameOrAssetId(key)) }));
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
    selected: shown,
    onApply(selectedKeys) {
      saveAnalyticsSetting(mode.settingName, getSelectionToStore({ current, past }, selectedKeys));
      rebuild();
    },
  });
}

type Line = LineStyle & { points: DayPoint[] };

interface PreparedLines {
  lines: Line[];
  /** Whether there are lines to choose from, but the user has selected none. */
  isNothingSelected: boolean;
}

/**
 * Prepares the lines in small steps, so that the page isn't blocked. The assets of a past day are calculated when they
 * are first read, which takes long.
 */
function* prepareLines(data: AnalyticsData): Generator<unknown, PreparedLines> {
  const { dayViews, currency } = data;
  for (const view of dayViews) yield getLineMode().getValue(view, '');
  const { mode, shown, current, past } = getLineChoice(data);
  const days = dayViews.map((view) => ({ view, t: getStartOfDay(view.d), rate: convertDollars(1, view, currency) }));
  const lines: Line[] = [];
  // The points are created line by line, so that the points of one line lie together in memory and are drawn much
  // faster.
  for (const name of shown.map(getCategoryNameOrAssetId)) {
    yield;
    const points = days.map(({ view, t, rate }): DayPoint => {
      const dollars = mode.getValue(view, name);
      return { d: view.d, t, v: dollars === undefined || rate === null ? null : dollars * rate };
    });
    lines.push({ ...mode.getLineStyle(name), points });
  }
  return { lines, isNothingSelected: shown.length === 0 && current.length + past.length > 0 };
}

function renderPeriodChanges(lines: readonly Line[], { period, currency }: CardContext): Markup | false {
  const rows = lines.flatMap((line) => {
    const change = getChangeInPeriod(line.points, period.from, period.to);
    return change ? renderPeriodChangeRow(line, change, createAmountFormatter(currency)) : [];
  });
  const openAttribute = getAnalyticsSetting('catsSumOpen') === true && html`open`;
  return (
    rows.length > 0 &&
    html`<details class="an-fold" ${openAttribute}><summary class="link">${T('За период')}${icon('chevD')}</summary>
      ${renderScrollList(rows)}</details>`
  );
}

function saveFoldState(body: HTMLElement): void {
  const details = $<HTMLDetailsElement>('.an-fold', body);
  details?.addEventListener('toggle', () => {
    if (details.open !== (getAnalyticsSetting('catsSumOpen') === true))
      saveAnalyticsSetting('catsSumOpen', details.open);
  });
}

function openFullscreenChart(title: string, data: ChartData<ValuePoint>, view: ViewOptions): void {
  openChartInFullscreen(title, (container) => {
    const chart = createChart(container.appendChild(document.createElement('div')), {
      kind: 'lines',
      fullscreen: true,
    });
    chart.set(data, view);
    return { redraw: () => chart.draw(), destroy: () => chart.destroy() };
  });
}

export const categoryValuesCard: AnalyticsCard<PreparedLines> = {
  id: 'cats',
  title: () => getLineMode().phrases.title,
  fullscreen: true,
  openFilter: openLineFilter,
  prepare: prepareLines,
  build(cardContext, { lines, isNothingSelected }) {
    const mode = getLineMode();
    const timeframe = getCardTimeframe(cardContext.id);
    const modes = [
      ['cats', T('Категории')],
      ['assets', T('Активы')],
    ] as const;
    const modeBar =
      areCategoriesEnabled() && renderSegmentedControl(modes, mode === ASSET_MODE ? 'assets' : 'cats', 'choice');
    const content = isNothingSelected
      ? renderNoDataMessage('Ничего не выбрано — откройте фильтр.')
      : html`${PLOT_PLACEHOLDER}${renderPeriodChanges(lines, cardContext)}`;
    setInnerHtml(
      cardContext.body,
      html`${renderCardControls(renderTimeframeButtons(timeframe), modeBar, renderPeriodDropdown(cardContext.period))}${content}`,
    );
    bindSettingButtons(cardContext, 'catsMode', vibrate);
    saveFoldState(cardContext.body);

    const formatAmount = createAmountFormatter(cardContext.currency);
    const series = lines.map(({ name, color, width, points }) => ({
      name,
      color,
      width,
      points: reduceToLastValuePerBucket(points, timeframe),
    }));
    const data = addTimeframeToChartData(timeframe, { series, fmt: (value) => formatAmount(value) });
    const view = createChartViewForPeriod(cardContext.period);
    const chart = isNothingSelected ? null : createCardChart(cardContext, data, view);
    return { redraw: () => chart?.draw(), fullscreen: () => openFullscreenChart(T(mode.phrases.title), data, view) };
  },
};

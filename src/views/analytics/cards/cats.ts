/** The value of each category, or of each asset, over time. */
import { conv } from '../../../app/kit/money-shown';
import { categoriesOn } from '../../../app/pages/tabs';
import { create } from '../../../charts/chart';
import type { ChartData, Value, ViewOptions } from '../../../charts/model/types';
import { fullscreenChart } from '../../../charts/widgets/fullscreen';
import { engine } from '../../../diary/engine';
import type { DayView } from '../../../diary/types';
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { type Color, realColor } from '../../../foundation/pictures/colors';
import { html, type Markup, setInnerHtml } from '../../../foundation/text/markup';
import { byTf, type DayPoint, ends } from '../figures/buckets';
import { assetLines, categoryLines, type LineSet, linesShown, nameOf } from '../figures/line-set';
import type { Card, Context, Place } from '../parts/card';
import { cardTf, choose, chosenList, setting } from '../parts/choices';
import { bindChoice, controls, periodDrop, tfBar } from '../parts/controls';
import { assetColor, assetLabel, filterSheet } from '../parts/filter-sheet';
import { changeRow, fmtCur, longList, nothing } from '../parts/pieces';
import { plot, PLOT, timed, viewFor } from '../parts/plot';
import { haptic, $ } from '../../../foundation/ui/elements';
import { seg } from '../../../foundation/ui/choices';
import { dayStartMs } from '../../../foundation/time/days';

interface Look {
  name: string;
  /** In the filter. */
  label: string;
  color: Color;
  width: number;
}

/** What differs between the lines of categories and those of assets. */
interface Mode {
  /** The setting that holds the choice. */
  key: 'catsShown' | 'assetsShown';
  words: Record<'title' | 'current' | 'all' | 'now' | 'past' | 'mark', string>;
  lines(all: readonly DayView[], now: DayView | null): LineSet;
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
  lines: (all, now) => categoryLines(all, now?.cats),
  look: (name) => ({ name: T(name), label: T(name), color: realColor(engine.catColor(name)), width: 1.8 }),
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
  lines(all, now) {
    const ids = engine.get()?.assets.flatMap((asset) => (engine.isStable(asset) ? [] : asset.id));
    return assetLines(all, now?.a, ids ?? []);
  },
  look(id) {
    const asset = engine.asset(id);
    return { name: asset?.ticker ?? id, label: asset ? assetLabel(asset) : id, color: assetColor(asset), width: 1.4 };
  },
  worth: (view, id) => view.a?.[id]?.v,
};

function catsMode(): Mode {
  return categoriesOn() && setting('catsMode') !== 'assets' ? CATEGORIES : ASSETS;
}

function catSeries({ all, live }: Context): LineSet & { mode: Mode; shown: string[] } {
  const mode = catsMode();
  const set = mode.lines(all, live ?? engine.lastClosed());
  return { ...set, mode, shown: linesShown(set, chosenList(mode.key)) };
}

function catFilter(context: Context, rebuild: () => void): void {
  const { mode, current, past, shown } = catSeries(context);
  const { words } = mode;
  const ticks = (keys: readonly string[]) => keys.map((key) => ({ key, ...mode.look(nameOf(key)) }));
  filterSheet({
    title: 'Что показать на графике',
    presets: [
      [words.current, current],
      [words.all, [...current, ...past]],
      ['Снять всё', []],
    ],
    sections: [
      { title: words.now, ticks: ticks(current) },
      { title: words.past, ticks: ticks(past), mark: words.mark },
    ],
    ticked: shown,
    apply(ticked) {
      choose(mode.key, [...ticked]);
      rebuild();
    },
  });
}

type Line = Look & { points: DayPoint[] };

interface Drawn {
  lines: Line[];
  /** There are lines to choose from, but none is chosen. */
  cleared: boolean;
}

/** In steps: a closed day writes out its assets when it is first asked for one. */
function* linesOf(context: Context): Generator<unknown, Drawn> {
  const { all, cur } = context;
  for (const view of all) yield catsMode().worth(view, '');
  const { mode, shown, current, past } = catSeries(context);
  const days = all.map((view) => ({ view, t: dayStartMs(view.d), rate: conv(1, view, cur) }));
  const lines: Line[] = [];
  // Line by line: points that were made together lie together, and are painted much sooner.
  for (const name of shown.map(nameOf)) {
    yield;
    const points = days.map(({ view, t, rate }): DayPoint => {
      const usd = mode.worth(view, name);
      return { d: view.d, t, v: usd === undefined || rate === null ? null : usd * rate };
    });
    lines.push({ ...mode.look(name), points });
  }
  return { lines, cleared: shown.length === 0 && current.length + past.length > 0 };
}

function summary(lines: readonly Line[], { period, cur }: Place): Markup | false {
  const rows = lines.flatMap((line) => {
    const change = ends(line.points, period.from, period.to);
    return change ? changeRow(line, change, fmtCur(cur)) : [];
  });
  const open = setting('catsSumOpen') === true && html`open`;
  return (
    rows.length > 0 &&
    html`<details class="an-fold" ${open}><summary class="link">${T('За период')}${icon('chevD')}</summary>
      ${longList(rows)}</details>`
  );
}

function rememberFold(body: HTMLElement): void {
  const fold = $<HTMLDetailsElement>('.an-fold', body);
  fold?.addEventListener('toggle', () => {
    if (fold.open !== (setting('catsSumOpen') === true)) choose('catsSumOpen', fold.open);
  });
}

function showAlone(title: string, data: ChartData<Value>, view: ViewOptions): void {
  fullscreenChart(title, (box) => {
    const chart = create(box.appendChild(document.createElement('div')), { kind: 'lines', fullscreen: true });
    chart.set(data, view);
    return { redraw: () => chart.draw(), destroy: () => chart.destroy() };
  });
}

export const cats: Card<Drawn> = {
  id: 'cats',
  title: () => catsMode().words.title,
  fullscreen: true,
  filter: catFilter,
  prepare: linesOf,
  build(place, { lines, cleared }) {
    const mode = catsMode();
    const tf = cardTf(place.id);
    const modes = [
      ['cats', T('Категории')],
      ['assets', T('Активы')],
    ] as const;
    const modeBar = categoriesOn() && seg(modes, mode === ASSETS ? 'assets' : 'cats', 'choice');
    const content = cleared ? nothing('Ничего не выбрано — откройте фильтр.') : html`${PLOT}${summary(lines, place)}`;
    setInnerHtml(place.body, html`${controls(tfBar(tf), modeBar, periodDrop(place.period))}${content}`);
    bindChoice(place, 'catsMode', haptic);
    rememberFold(place.body);

    const fmt = fmtCur(place.cur);
    const series = lines.map(({ name, color, width, points }) => ({ name, color, width, points: byTf(points, tf) }));
    const data = timed(tf, { series, fmt: (value) => fmt(value) });
    const view = viewFor(place.period);
    const chart = cleared ? null : plot(place, data, view);
    return { redraw: () => chart?.draw(), fullscreen: () => showAlone(T(mode.words.title), data, view) };
  },
};

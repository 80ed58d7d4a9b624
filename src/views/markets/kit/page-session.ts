/** A market page from its opening until the user leaves it. Its timers and charts end with it. */
import { views } from '../../../app/views';
import { app } from '../../../app/app';
import type { PageId } from '../../../app/pages/pages';
import { create } from '../../../charts/chart';
import type { Chart, ChartData, ChartOptions, Value, ViewOptions } from '../../../charts/model/types';
import { engine } from '../../../diary/engine';
import type { Settings, TextSettingName } from '../../../diary/settings';
import { findClickHandler, type ClickHandlers } from '../../../foundation/ui/click-delegation';
import { haptic } from '../../../foundation/ui/elements';

export interface PlotOptions {
  data: ChartData<Value>;
  view: ViewOptions;
}

export function bindClickHandlers(root: HTMLElement, presses: ClickHandlers): void {
  root.addEventListener('click', (event) => {
    const answer = findClickHandler(event, presses, root);
    if (!answer) return;
    haptic();
    answer();
  });
}

export class PageSession {
  over = false;
  private readonly endings: (() => void)[] = [];
  private readonly charts = new Set<Chart<Value>>();

  constructor(readonly host: HTMLElement) {}

  onEnd(ending: () => void): void {
    this.endings.push(ending);
  }

  after(ms: number, step: () => unknown): void {
    setTimeout(() => this.over || step(), ms);
  }

  every(ms: number, step: () => unknown): void {
    const timer = setInterval(step, ms);
    this.onEnd(() => clearInterval(timer));
  }

  /** Returns the chart in this element and creates it at the first call. */
  chart(place: HTMLElement, options: ChartOptions<Value> & { kind: 'bars' | 'lines' }): Chart<Value> {
    for (const chart of this.charts) {
      if (chart.el === place) return chart;
      if (chart.el.isConnected) continue;
      chart.destroy();
      this.charts.delete(chart);
    }
    const chart = create(place, options);
    this.charts.add(chart);
    return chart;
  }

  redraw(): void {
    for (const chart of this.charts) chart.draw();
  }

  end(): void {
    this.over = true;
    for (const ending of this.endings) ending();
    for (const chart of this.charts) chart.destroy();
  }
}

/** Registers a market page. Such a page has its own data and isn't updated with the portfolio's live prices. */
export function registerMarketPage(id: PageId, open: (visit: PageSession) => void): void {
  let visit: PageSession | null = null;
  views[id] = {
    render: (host) => open((visit = new PageSession(host))),
    update() {},
    findsLogos: true,
    redraw: () => visit?.redraw(),
    destroy() {
      visit?.end();
      visit = null;
    },
  };
}

/** Creates a setting of a page with a fixed list of choices. It is stored in the diary's settings under `key`. */
export function createChoiceSetting<Code extends string>(
  key: TextSettingName,
  offered: readonly (readonly [code: Code, label: string])[],
  otherwise: Code,
): { offered: typeof offered; now(): Code; choose(code: string): void } {
  return {
    offered,
    now: () => offered.find(([code]) => code === engine.get()?.settings[key])?.[0] ?? otherwise,
    choose: (code) => savePageSetting(key, code),
  };
}

export function savePageSetting<Key extends keyof Settings>(key: Key, value: Settings[Key]): void {
  const settings = engine.get()?.settings;
  if (settings) settings[key] = value;
  app.save();
}

/** Returns a time in milliseconds, which a test build can override with a global variable. */
export function getTimingOverride(name: `QZ_${string}_MS`, usual: number): number {
  return Number(Reflect.get(globalThis, name)) || usual;
}

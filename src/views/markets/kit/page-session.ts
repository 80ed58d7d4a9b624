/**
 * The session of an open market page. When the page is closed or rendered anew, its session ends: the timers stop and
 * the charts are removed.
 */
import { views } from '../../../app/views';
import { app } from '../../../app/app';
import type { PageId } from '../../../app/pages/pages';
import { createChart } from '../../../charts/chart';
import type { Chart, ChartData, ChartOptions, ValuePoint, ViewOptions } from '../../../charts/model/types';
import { engine } from '../../../diary/engine';
import type { Settings, TextSettingName } from '../../../diary/settings';
import { findClickHandler, type ClickHandlers } from '../../../foundation/ui/click-delegation';
import { vibrate } from '../../../foundation/ui/elements';

export interface PlotOptions {
  data: ChartData<ValuePoint>;
  view: ViewOptions;
}

export function bindClickHandlers(root: HTMLElement, handlers: ClickHandlers): void {
  root.addEventListener('click', (event) => {
    const handler = findClickHandler(event, handlers, root);
    if (!handler) return;
    vibrate();
    handler();
  });
}

export class MarketPageSession {
  isClosed = false;
  private readonly closeHandlers: (() => void)[] = [];
  private readonly charts = new Set<Chart<ValuePoint>>();

  constructor(readonly host: HTMLElement) {}

  onClose(handler: () => void): void {
    this.closeHandlers.push(handler);
  }

  runAfter(ms: number, action: () => unknown): void {
    setTimeout(() => this.isClosed || action(), ms);
  }

  runEvery(ms: number, action: () => unknown): void {
    const timer = setInterval(action, ms);
    this.onClose(() => clearInterval(timer));
  }

  getOrCreateChart(
    container: HTMLElement,
    options: ChartOptions<ValuePoint> & { kind: 'bars' | 'lines' },
  ): Chart<ValuePoint> {
    for (const chart of this.charts) {
      if (chart.el === container) return chart;
      if (chart.el.isConnected) continue;
      chart.destroy();
      this.charts.delete(chart);
    }
    const chart = createChart(container, options);
    this.charts.add(chart);
    return chart;
  }

  redraw(): void {
    for (const chart of this.charts) chart.draw();
  }

  close(): void {
    this.isClosed = true;
    for (const handler of this.closeHandlers) handler();
    for (const chart of this.charts) chart.destroy();
  }
}

/** Registers a market page. Such a page has its own data and isn't updated with the portfolio's live prices. */
export function registerMarketPage(id: PageId, open: (session: MarketPageSession) => void): void {
  let session: MarketPageSession | null = null;
  views[id] = {
    render: (host) => open((session = new MarketPageSession(host))),
    update() {},
    findsLogos: true,
    redraw: () => session?.redraw(),
    destroy() {
      session?.close();
      session = null;
    },
  };
}

/**
 * Creates a setting of a market page for which the user selects one of `choices`. The selected code is stored in the
 * diary's settings under `key`.
 */
export function createChoiceSetting<Code extends string>(
  key: TextSettingName,
  choices: readonly (readonly [code: Code, label: string])[],
  defaultCode: Code,
): { offered: typeof choices; now(): Code; choose(code: string): void } {
  return {
    offered: choices,
    now: () => choices.find(([code]) => code === engine.get()?.settings[key])?.[0] ?? defaultCode,
    choose: (code) => savePageSetting(key, code),
  };
}

export function savePageSetting<Key extends keyof Settings>(key: Key, value: Settings[Key]): void {
  const settings = engine.get()?.settings;
  if (settings) settings[key] = value;
  app.save();
}

/** Returns `defaultMs`, unless a test has set the global variable `overrideName` to another number of milliseconds. */
export function getOverridableDurationMs(overrideName: `QZ_${string}_MS`, defaultMs: number): number {
  return Number(Reflect.get(globalThis, overrideName)) || defaultMs;
}

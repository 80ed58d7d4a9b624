/** The module `QZ.liqbot`: a bot that trades on liquidations. The implementation is in `liqbot/`. */
import { AssetChart } from '../charts/widgets/asset/asset-chart';
import { QZ } from '../foundation/qz';
import { backtest } from './liqbot/engine/backtest';
import { grid, RISK } from './liqbot/engine/parameter-grid';
import { optimize } from './liqbot/engine/optimize';
import { quantile, signal } from './liqbot/engine/signal';
import { candles, coinOf, history, MAX_BARS, span } from './liqbot/history';
import { enter } from './liqbot/orders';
import { Panel } from './liqbot/panel/panel';
import { DEFAULTS, LEVS, settings, TFS } from './liqbot/settings';

const opened = new Map<AssetChart, Panel>();

/** Opens the bot's panel on a chart. If the chart already has one, that panel is shown. */
function open(widget: AssetChart | null | undefined): Panel | null {
  if (!widget || widget.chart.dead) return null;
  const existing = opened.get(widget);
  existing?.show();
  const panel = existing ?? new Panel(widget, () => opened.delete(widget));
  opened.set(widget, panel);
  return panel;
}

const panels = (): Panel[] => [...opened.values()];

/** Closes the panel of one chart, or without a chart all panels. */
function close(widget?: AssetChart | null): void {
  for (const panel of panels()) if (!widget || panel.widget === widget) panel.destroy();
}

export const liqbot = {
  DEFAULTS,
  LEVS,
  TFS,
  RISK,
  MAX_BARS,
  settings,
  signal,
  quantile,
  backtest,
  grid,
  optimize,
  span,
  candles,
  history,
  enter,
  coinOf,
  open,
  close,
  panels,
};
QZ.liqbot = liqbot;

AssetChart.guests.push((widget) => ({
  busy: () => opened.has(widget),
  loss: () => opened.get(widget)?.bot.loss() ?? null,
  wake: () => opened.get(widget)?.draw(),
  destroy: () => close(widget),
}));

/** The module `QZ.liqbot`: a bot that trades on liquidations. The implementation is in `liqbot/`. */
import { AssetChart } from '../charts/widgets/asset/asset-chart';
import { QZ } from '../foundation/qz';
import { runBacktest } from './liqbot/engine/backtest';
import { listStrategiesToTest, RISK_LEVELS } from './liqbot/engine/strategies';
import { findBestStrategy } from './liqbot/engine/optimize';
import { getLiquidationQuantile, getTradeSignal } from './liqbot/engine/signal';
import {
  loadBotCandles,
  getCoinOfChart,
  loadBotHistory,
  MAX_BOT_CANDLES,
  getBotHistoryPeriod,
} from './liqbot/bot-history';
import { openBotPosition } from './liqbot/orders';
import { LiquidationBotPanel } from './liqbot/panel/panel';
import { DEFAULT_BOT_SETTINGS, BOT_LEVERAGES, getLiquidationBotSettings, BOT_TIMEFRAMES } from './liqbot/bot-settings';

const openPanels = new Map<AssetChart, LiquidationBotPanel>();

/**
 * Opens the liquidation bot's panel on a chart. If the chart already has one, that panel is shown. Returns null if
 * there is no chart or it was removed.
 */
function open(widget: AssetChart | null | undefined): LiquidationBotPanel | null {
  if (!widget || widget.chart.dead) return null;
  const existing = openPanels.get(widget);
  existing?.show();
  const panel = existing ?? new LiquidationBotPanel(widget, () => openPanels.delete(widget));
  openPanels.set(widget, panel);
  return panel;
}

/** Returns the open panels of the liquidation bot. Each belongs to one chart. */
const panels = (): LiquidationBotPanel[] => [...openPanels.values()];

/**
 * Closes the liquidation bot's panel on the given chart, or the panels on all charts if none is given. A bot that is
 * trading stops.
 */
function close(widget?: AssetChart | null): void {
  for (const panel of panels()) if (!widget || panel.widget === widget) panel.destroy();
}

export const liquidationBotModule = {
  DEFAULTS: DEFAULT_BOT_SETTINGS,
  LEVS: BOT_LEVERAGES,
  TFS: BOT_TIMEFRAMES,
  RISK: RISK_LEVELS,
  MAX_BARS: MAX_BOT_CANDLES,
  settings: getLiquidationBotSettings,
  signal: getTradeSignal,
  quantile: getLiquidationQuantile,
  backtest: runBacktest,
  grid: listStrategiesToTest,
  optimize: findBestStrategy,
  span: getBotHistoryPeriod,
  candles: loadBotCandles,
  history: loadBotHistory,
  enter: openBotPosition,
  coinOf: getCoinOfChart,
  open,
  close,
  panels,
};
QZ.liqbot = liquidationBotModule;

AssetChart.guests.push((widget) => ({
  busy: () => openPanels.has(widget),
  loss: () => openPanels.get(widget)?.bot.getStopWarning() ?? null,
  wake: () => openPanels.get(widget)?.draw(),
  destroy: () => close(widget),
}));

/** The module `QZ.bot`: the rebalancing bot (`rebalance/`), and the page of both bots (`bot-page/`). */
import { server } from '../account/server';
import { app } from '../app/app';
import { QZ } from '../foundation/qz';
import { html } from '../foundation/text/markup';
import { registerMarketPage, bindClickHandlers } from '../views/markets/kit/page-session';
import { RebalancingTab } from './bot-page/rebalancing-tab';
import { renderBotInDevelopmentNotice, selectedBotTab } from './bot-page/page-markup';
import { renderLiquidationsTab, openLiquidationBotChart } from './bot-page/liquidations-tab';
import { getSimulationPeriod, getPeriodPresets } from './rebalance/simulation-period';
import { loadClosingPrices } from './rebalance/closing-prices';
import { getRebalanceSettings, createTargetsFromPortfolio } from './rebalance/rebalance-settings';
import { simulateRebalancing } from './rebalance/simulate';
import { calculatePerformance } from './rebalance/performance';
import { listSimulationDays, listSimulationSteps } from './rebalance/simulation-steps';
import { REBALANCE_TIMEFRAMES } from './rebalance/timeframes';
import { setHtml, createElementFromMarkup } from '../foundation/ui/elements';

/**
 * Whether the user may use the bots: administrators always, others only if the server's settings show the feature to
 * users.
 */
function allowed(): boolean {
  return Boolean(server.isAdmin() || QZ.cond?.feature('bot').open);
}

export const botModule = {
  TF: REBALANCE_TIMEFRAMES,
  conf: getRebalanceSettings,
  fromPortfolio: createTargetsFromPortfolio,
  simulate: simulateRebalancing,
  stats: calculatePerformance,
  prices: loadClosingPrices,
  days: listSimulationDays,
  steps: listSimulationSteps,
  period: getSimulationPeriod,
  presets: () => getPeriodPresets(getRebalanceSettings()),
  allowed,
  openLiq: openLiquidationBotChart,
};
QZ.bot = botModule;

registerMarketPage('bot', (pageSession) => {
  const root = createElementFromMarkup(html`<div></div>`);
  pageSession.host.append(root);
  if (!allowed()) return setHtml(root, renderBotInDevelopmentNotice());
  bindClickHandlers(root, {
    bottab: (code) => {
      selectedBotTab.choose(code);
      app.rerender();
    },
  });
  return selectedBotTab.now() === 'liq'
    ? renderLiquidationsTab(pageSession, root)
    : new RebalancingTab(pageSession, root);
});

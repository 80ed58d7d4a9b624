/** The module `QZ.bot`: the rebalancing bot (`rebalance/`), and the page of both bots (`bot-page/`). */
import { server } from '../account/server';
import { app } from '../app/app';
import { QZ } from '../foundation/qz';
import { html } from '../foundation/text/markup';
import { registerMarketPage, bindClickHandlers } from '../views/markets/kit/page-session';
import { RebalancingTab } from './bot-page/rebalancing-tab';
import { renderBotInDevelopmentNotice, selectedBotTab } from './bot-page/page-markup';
import { renderLiquidationsTab, openLiq } from './bot-page/liquidations-tab';
import { period, getPeriodPresets } from './rebalance/simulation-period';
import { prices } from './rebalance/closing-prices';
import { conf, fromPortfolio } from './rebalance/rebalance-settings';
import { simulate } from './rebalance/simulate';
import { stats } from './rebalance/performance';
import { days, steps } from './rebalance/simulation-steps';
import { TF } from './rebalance/timeframes';
import { setHtml, el } from '../foundation/ui/elements';

/**
 * Whether the user may use the bots: administrators always, others only if the server's settings show the feature to
 * users.
 */
function allowed(): boolean {
  return Boolean(server.isAdmin() || QZ.cond?.feature('bot').open);
}

export const botModule = {
  TF,
  conf,
  fromPortfolio,
  simulate,
  stats,
  prices,
  days,
  steps,
  period,
  presets: () => getPeriodPresets(conf()),
  allowed,
  openLiq,
};
QZ.bot = botModule;

registerMarketPage('bot', (pageSession) => {
  const root = el(html`<div></div>`);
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

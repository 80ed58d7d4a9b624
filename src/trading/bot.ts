/** The module `QZ.bot`: the rebalancing bot (`rebalance/`), and the page of both bots (`bot-page/`). */
import { app } from '../app/app';
import { QZ } from '../foundation/qz';
import { html } from '../foundation/text/markup';
import { registerMarketPage, bindClickHandlers } from '../views/markets/kit/page-session';
import { CategoriesTab } from './bot-page/categories-tab';
import { locked, tab } from './bot-page/frame';
import { liqTab, openLiq } from './bot-page/liquidations-tab';
import { period, presets } from './rebalance/period';
import { prices } from './rebalance/prices';
import { conf, fromPortfolio } from './rebalance/settings';
import { simulate } from './rebalance/simulate';
import { stats } from './rebalance/stats';
import { days, steps } from './rebalance/simulation-steps';
import { TF } from './rebalance/timeframes';
import { setHtml, el } from '../foundation/ui/elements';

function allowed(): boolean {
  return Boolean(QZ.server?.isAdmin?.() || QZ.cond?.feature('bot').open);
}

export const bot = {
  TF,
  conf,
  fromPortfolio,
  simulate,
  stats,
  prices,
  days,
  steps,
  period,
  presets: () => presets(conf()),
  allowed,
  openLiq,
};
QZ.bot = bot;

registerMarketPage('bot', (pageSession) => {
  const root = el(html`<div></div>`);
  pageSession.host.append(root);
  if (!allowed()) return setHtml(root, locked());
  bindClickHandlers(root, {
    bottab: (code) => {
      tab.choose(code);
      app.rerender();
    },
  });
  return tab.now() === 'liq' ? liqTab(pageSession, root) : new CategoriesTab(pageSession, root);
});

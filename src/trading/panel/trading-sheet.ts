/** Opens the trading panel in a sheet. The chart beside it can still be used. */
import type { AssetChart } from '../../charts/widgets/asset/asset-chart';
import { html } from '../../foundation/text/markup';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { getPaperAccountName } from '../account/texts';
import { mountTradingPanel } from './trading-panel';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { $, setText, createElementFromMarkup } from '../../foundation/ui/elements';

const REFRESH_MS = 1000;

const openSheets = new WeakMap<AssetChart, Sheet>();

/** Opens the trading panel for a chart's instrument. A sheet that is already open for this chart is replaced. */
export function openTradingSheet(widget: AssetChart): void {
  openSheets.get(widget)?.close();
  const context = widget.tradeCtx();
  const title = (): string => `${getPaperAccountName(context.account())} · ${context.title()}`;
  const body = createElementFromMarkup(html`<div></div>`);
  const tradingPanel = mountTradingPanel(body, context, { ticket: !widget.ct });
  const timer = setInterval(() => {
    if (widget.chart.dead) return;
    tradingPanel.refresh();
    setText($('.sheet-head .title', sheet.el), title());
  }, REFRESH_MS);
  const onClose = (): void => {
    clearInterval(timer);
    tradingPanel.destroy();
  };
  const sheet = openSheet({ title: title(), body, cls: 'trade-sheet', modeless: true, onClose });
  openSheets.set(widget, sheet);
  tradingPanel.focusDeposit();
}

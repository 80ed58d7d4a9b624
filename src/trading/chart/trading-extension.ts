/**
 * Adds demo trading to every asset chart: lines for the position and orders, and on a full-screen chart also the
 * trading window and draggable price labels.
 */
import { isToolButtonVisible, canOpenToolOrWarn } from '../../app/pages/feature-access';
import { getOpenDiarySettings } from '../../charts/model/chart-settings';
import type { ReferenceLine } from '../../charts/model/types';
import type { AssetChart } from '../../charts/widgets/asset/asset-chart';
import type { AssetChartExtension } from '../../charts/widgets/asset/types';
import { ICON_TRADE, bindButtonClicks, renderChartToolButton } from '../../charts/widgets/chart-controls';
import { T } from '../../foundation/i18n';
import { onRealTimePrice } from '../../market/ticks/real-time-price';
import { listenForPaperAccountChanges } from '../account/account-events';
import { createPaperAccountLines } from '../account/texts';
import { addTradingToChart } from './trade-layer';
import { vibrate } from '../../foundation/ui/elements';

function getChartLines(widget: AssetChart): ReferenceLine[] {
  const { ct, snapshot } = widget;
  if (getOpenDiarySettings().chartPaper === false || (snapshot === 'public' && !ct?.on())) return [];
  // An image of the chart doesn't contain the price labels of orders, so the lines need labels of their own there.
  const price = (): number | null => widget.tradePrice();
  return createPaperAccountLines(widget.tradeAccount(), widget.paperKey(), price, widget.fmt, ct !== null && !snapshot);
}

function getAccountFingerprint(widget: AssetChart): string {
  const account = widget.tradeAccount();
  const key = widget.paperKey();
  return JSON.stringify([account.position(key), account.openOrders(key)]);
}

function toggleTradeWindow({ ct }: AssetChart): void {
  vibrate();
  if (ct && (ct.on() || canOpenToolOrWarn('demo'))) ct.ticket(!ct.on());
}

export function createTradingExtension(widget: AssetChart): AssetChartExtension {
  const abortController = new AbortController();
  const unsubscribe = listenForPaperAccountChanges(
    (account) => account === widget.tradeAccount() && widget.refreshLines(),
  );
  // The buttons of the trading window show the current price, so they are updated with each new one.
  const unsubscribePrices = onRealTimePrice(
    (key) => key === widget.paperKey() && !document.hidden && widget.ct?.refresh(),
  );
  if (widget.opts.fullscreen) {
    widget.ct = addTradingToChart(widget);
    bindButtonClicks(widget.host, abortController.signal, { atrade: () => toggleTradeWindow(widget) });
  }
  // Another tab, synchronisation or a restored backup can change the record without notifying listeners, so a
  // fingerprint of the account shows whether the lines are outdated.
  let shownFingerprint = '';
  return {
    buttons:
      widget.ct && isToolButtonVisible('demo')
        ? renderChartToolButton('atrade', T('Демотрейдинг'), ICON_TRADE, false)
        : undefined,
    lines() {
      shownFingerprint = getAccountFingerprint(widget);
      return getChartLines(widget);
    },
    onLive() {
      if (getAccountFingerprint(widget) !== shownFingerprint) widget.refreshLines();
      widget.ct?.refresh();
    },
    destroy() {
      abortController.abort();
      unsubscribe();
      unsubscribePrices();
      widget.ct?.destroy();
    },
  };
}

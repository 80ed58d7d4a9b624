/** The trading panel below the charts. It shows the demo account, or the account of the active chart's replay. */
import { canUseTool, canOpenToolOrWarn } from '../../app/pages/feature-access';
import type { AssetChartOptions, TradeContext } from '../../charts/widgets/asset/types';
import { onRealTimePrice } from '../../market/ticks/real-time-price';
import type { TradingPanel } from '../../trading/panel/trading-panel';
import { paperModule } from '../../trading/paper';
import { throttleUpdates } from '../kit/events';
import { saveWorkspace, getWorkspaceState } from '../tabs/workspace-state';
import type { TabView } from './tab-view';

const BLINK_MS = 1200;

/** Whether the user hid the panel with the button of the trading window. This applies to all tabs. */
let isPanelHidden = false;

export class TabTradingPanel {
  private panel: TradingPanel | null = null;

  /** The callbacks for demo trading and replays that all charts of the tab get. */
  readonly hooks: Partial<AssetChartOptions> = {
    onReplay: () => this.update(),
    onTrade: () => this.panel?.refresh(),
    onTradeFund: () => this.focusDepositField(),
    onTradeAccount: () => {
      isPanelHidden = !isPanelHidden;
      this.update();
    },
  };

  readonly updatePrices: () => void;

  constructor(
    private readonly host: HTMLElement,
    private readonly view: TabView,
  ) {
    this.updatePrices = throttleUpdates(view.disposables, () => this.panel?.refresh());
    view.disposables.add(() => this.panel?.destroy());
    // The label on the chart shows the current profit, and the panel has to show the same.
    view.disposables.add(onRealTimePrice(this.updatePrices));
  }

  toggle(): void {
    const isTradingOn = !getWorkspaceState().trade;
    if (isTradingOn && !canOpenToolOrWarn('demo')) return;
    isPanelHidden = false;
    saveWorkspace({ trade: isTradingOn });
    this.update();
  }

  /** Updates the panel, the charts' trading windows and the toolbar for the active chart. */
  update(): void {
    const { view, host } = this;
    if (view.disposables.isDisposed) return;
    const state = getWorkspaceState();
    const active = view.getActiveCell();
    const isReplay = active.widget.replay !== null;
    state.trade &&= canUseTool('demo');
    const isVisible = state.trade || isReplay;
    for (const cellView of view.cellViews) cellView.widget.setTrade(state.trade && cellView === active);
    host.hidden = !isVisible || isPanelHidden;
    host.classList.toggle('sim', isReplay);
    view.drawToolbar();
    if (!isVisible) {
      this.panel?.destroy();
      this.panel = null;
    } else if (this.panel) this.panel.refresh();
    else this.panel = paperModule.panel(host, this.createTradeContext(), { ticket: false });
  }

  /**
   * Returns the functions through which the trading panel uses the active chart. Each of them uses the chart that is
   * active at the time of the call.
   */
  private createTradeContext(): TradeContext {
    const getTradeContext = (): Required<TradeContext> => this.view.getActiveCell().widget.tradeCtx();
    return {
      account: () => getTradeContext().account(),
      key: () => getTradeContext().key(),
      title: () => getTradeContext().title(),
      price: () => getTradeContext().price(),
      current: () => getTradeContext().current(),
      t: () => getTradeContext().t(),
      fmt: (price) => getTradeContext().fmt(price),
      onChange: () => this.view.refreshLines(),
    };
  }

  private focusDepositField(): void {
    const { host, view } = this;
    isPanelHidden = false;
    if (!view.getActiveCell().widget.replay) saveWorkspace({ trade: true });
    this.update();
    // The field gets the focus after all handlers of the click have run, so that none of them moves the focus away.
    view.disposables.setTimeout(60, () => {
      this.panel?.focusDeposit();
      host.classList.add('blink');
      view.disposables.setTimeout(BLINK_MS, () => host.classList.remove('blink'));
    });
  }
}

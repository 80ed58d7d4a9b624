/** The trading panel below the charts. It shows the demo account, or the account of the active chart's replay. */
import { toolOk, toolTry } from '../../app/pages/feature-access';
import type { AssetChartOptions, TradeContext } from '../../charts/widgets/asset/types';
import { onRealTimePrice } from '../../market/ticks/real-time-price';
import type { Panel } from '../../trading/panel/panel';
import { paper } from '../../trading/paper';
import { throttleTicks } from '../kit/events';
import { saveWorkspace, workspace } from '../tabs/state';
import type { TabView } from './tab-view';

const BLINK_MS = 1200;

/** Whether the user hid the panel with the button of the trading window. This applies to all tabs. */
let putAway = false;

export class DemoPanel {
  private panel: Panel | null = null;

  /** The callbacks that all charts of the tab use. */
  readonly hooks: Partial<AssetChartOptions> = {
    onReplay: () => this.apply(),
    onTrade: () => this.panel?.refresh(),
    onTradeFund: () => this.askForDeposit(),
    onTradeAccount: () => {
      putAway = !putAway;
      this.apply();
    },
  };

  readonly live: () => void;

  constructor(
    private readonly host: HTMLElement,
    private readonly view: TabView,
  ) {
    this.live = throttleTicks(view.life, () => this.panel?.refresh());
    view.life.add(() => this.panel?.destroy());
    // The label on the chart shows the current profit, and the panel has to show the same.
    view.life.add(onRealTimePrice(this.live));
  }

  flip(): void {
    const isTradingOn = !workspace().trade;
    if (isTradingOn && !toolTry('demo')) return;
    putAway = false;
    saveWorkspace({ trade: isTradingOn });
    this.apply();
  }

  /** Updates the panel, the charts' trading windows and the toolbar for the active chart. */
  apply(): void {
    const { view, host } = this;
    if (view.life.ended) return;
    const state = workspace();
    const active = view.active();
    const isReplay = active.widget.replay !== null;
    state.trade &&= toolOk('demo');
    const isVisible = state.trade || isReplay;
    for (const cellView of view.cells) cellView.widget.setTrade(state.trade && cellView === active);
    host.hidden = !isVisible || putAway;
    host.classList.toggle('sim', isReplay);
    view.syncBar();
    if (!isVisible) {
      this.panel?.destroy();
      this.panel = null;
    } else if (this.panel) this.panel.refresh();
    else this.panel = paper.panel(host, this.context(), { ticket: false });
  }

  /** Each function reads from the chart that is active at the time of the call. */
  private context(): TradeContext {
    const getTradeContext = (): Required<TradeContext> => this.view.active().widget.tradeCtx();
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

  private askForDeposit(): void {
    const { host, view } = this;
    putAway = false;
    if (!view.active().widget.replay) saveWorkspace({ trade: true });
    this.apply();
    // Waits until the click has ended, because it gives the focus to the clicked button.
    view.life.after(60, () => {
      this.panel?.focusDeposit();
      host.classList.add('blink');
      view.life.after(BLINK_MS, () => host.classList.remove('blink'));
    });
  }
}

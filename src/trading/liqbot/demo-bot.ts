/**
 * The liquidation bot's trading with the demo account. The bot regularly requests new liquidations from the server,
 * adds up those of the current candle, and opens a position when the sum reaches the threshold.
 */
import { areAutomaticDiaryEditsAllowed } from '../../app/automatic-edits';
import { startPollingMarket } from '../../app/quotes/watched-markets';
import type { AssetChart } from '../../charts/widgets/asset/asset-chart';
import { isPriceFreshEnoughToTrade } from '../../charts/widgets/asset/running-candle';
import { getErrorMessage } from '../../foundation/helpers';
import { T } from '../../foundation/i18n';
import { getTimeframeLengthMs } from '../../market/bars/timeframes';
import { ex } from '../../market/ex';
import { liq } from '../../market/liq';
import type { LiquidationFeed } from '../../market/liquidations/types';
import { getOverridableDurationMs } from '../../views/markets/kit/page-session';
import { getDemoAccount } from '../demo/accounts';
import { getLastPriceUnlessSplitSuspected } from '../demo/prices';
import { getTradeSignal } from './engine/signal';
import { getTradingTerms } from './engine/trading-terms';
import { getCoinOfChart } from './bot-history';
import { formatDollars, openBotPosition, closePositionAfterTimeLimit, type BotReporter } from './orders';
import { getLiquidationBotSettings } from './bot-settings';

export class DemoLiquidationBot {
  statusText = T('Бот ждёт сигнал');
  /**
   * Whether the bot can't trade, because the server doesn't respond or has no liquidations, or because there is no
   * current price.
   */
  hasNoData = false;
  private hasServerData = false;
  private readonly candleLength: number;
  /**
   * The id of the newest liquidation of any coin that the bot has processed or skipped. The next request asks only for
   * later ones. Null before the first response.
   */
  private lastLiquidationId: number | null = null;
  private currentCandle = { t: 0, l: 0, s: 0, fired: false };
  /** When the bot opened its present position, or null. */
  private positionOpenedAt: number | null = null;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private isStopped = false;
  /**
   * Stops the bot's own requests for the current price. The bot can't rely on the chart for the price, because the
   * chart may be removed from the page.
   */
  private readonly unsubscribePrice: () => void;

  constructor(
    private readonly widget: AssetChart,
    private readonly reporter: BotReporter,
  ) {
    const { dep, thr: threshold, tf } = getLiquidationBotSettings();
    this.candleLength = getTimeframeLengthMs(tf || widget.state.tf);
    const { src, sym } = widget.source.own;
    this.unsubscribePrice = startPollingMarket(ex.marketKey(src, sym));
    if (!getDemoAccount().funded()) getDemoAccount().fund(dep);
    reporter.say(T('Бот запущен: {c}, порог {v}', { c: getCoinOfChart(widget), v: formatDollars(threshold) }));
    widget.setTrade(true);
    void this.poll();
  }

  stop(): void {
    this.isStopped = true;
    clearTimeout(this.timer);
    this.unsubscribePrice();
  }

  private async poll(): Promise<void> {
    const after = this.lastLiquidationId === null ? [] : [`after=${this.lastLiquidationId}`];
    let hasMore = false;
    try {
      this.hasServerData ||= (await liq.summary(['h=1'])).since != null;
      if (this.isStopped) return;
      const response = await liq.feed([
        `sym=${encodeURIComponent(getCoinOfChart(this.widget))}`,
        'limit=200',
        ...after,
      ]);
      if (this.isStopped) return;
      hasMore = this.addLiquidations(response);
      if (!hasMore && areAutomaticDiaryEditsAllowed()) this.trade();
    } catch (error) {
      if (this.isStopped) return;
      this.hasNoData = true;
      this.statusText = T('Нет связи с сервером: {e}', { e: getErrorMessage(error) });
    }
    this.timer = setTimeout(() => void this.poll(), hasMore ? 0 : getOverridableDurationMs('QZ_LIQBOT_MS', 5000));
    this.reporter.draw();
  }

  /**
   * Adds new liquidations from a response to the current candle. Liquidations from before this candle or before the
   * bot's start don't count. Returns true if the server has more, which can be requested at once.
   */
  private addLiquidations({ items, last, more, gap }: LiquidationFeed): boolean {
    const t = Math.floor(Date.now() / this.candleLength) * this.candleLength;
    if (this.currentCandle.t !== t) this.currentCandle = { t, l: 0, s: 0, fired: false };
    const lastSeenId = this.lastLiquidationId;
    const newLiquidations = lastSeenId === null ? [] : items.filter(({ id }) => id > lastSeenId);
    for (const { at, side, usd } of newLiquidations)
      if (at >= t && usd > 0) this.currentCandle[side === 'long' ? 'l' : 's'] += usd;

    // Unless more liquidations follow, the id of the last liquidation of any coin is stored. This coin's own last one
    // may be so old that the server would no longer continue from it.
    const hasMore = Boolean(more && !gap) && newLiquidations.length > 0;
    this.lastLiquidationId = Math.max(hasMore ? 0 : last, ...items.map(({ id }) => id));
    return hasMore;
  }

  /**
   * Returns the price, or null if it is missing, outdated or possibly wrong because of a split. A price can be outdated
   * in a hidden tab. A trade at a price from before a strong movement would make an unfair profit.
   */
  private getFreshPrice(): number | null {
    const quote = getLastPriceUnlessSplitSuspected(this.widget.paperKey());
    return quote && isPriceFreshEnoughToTrade(quote.ts) ? quote.p : null;
  }

  private trade(): void {
    const { widget, currentCandle: candle } = this;
    const { say: log } = this.reporter;
    const account = getDemoAccount();
    const key = widget.paperKey();
    const cfg = getLiquidationBotSettings();
    const now = Date.now();
    const price = this.getFreshPrice();
    const isTimeUp =
      this.positionOpenedAt !== null && now - this.positionOpenedAt >= getTradingTerms(cfg).bars * this.candleLength;
    if (isTimeUp && price) closePositionAfterTimeLimit(account, key, price, now, log);
    if (!account.position(key)) {
      this.positionOpenedAt = null;
      const side = !candle.fired && getTradeSignal(candle, cfg);
      if (side && price) {
        candle.fired = true;
        if (openBotPosition(account, widget, side, price, now, cfg, log, getTradingTerms(cfg).deposit).ok)
          this.positionOpenedAt = now;
      }
    }
    const sums = { l: formatDollars(candle.l), s: formatDollars(candle.s), t: formatDollars(cfg.thr) };
    this.hasNoData = !this.hasServerData || !price;
    if (!this.hasServerData) this.statusText = T('Нет данных о ликвидациях');
    else
      this.statusText = price ? T('В этой свече: лонги {l}, шорты {s} · порог {t}', sums) : T('Бот ждёт свежую цену');
  }
}

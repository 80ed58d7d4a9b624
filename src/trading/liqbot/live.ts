/** The bot on the demo account: it sums the liquidations of the running candle as the server tells them. */
import { isAutomaticWorkAllowed } from '../../app/automatic-work';
import { subscribeToMarket } from '../../app/quotes/watched-markets';
import type { AssetChart } from '../../charts/widgets/asset/asset-chart';
import { isFreshEnoughToTrade } from '../../charts/widgets/asset/running-candle';
import { errorMessage } from '../../foundation/helpers';
import { T } from '../../foundation/i18n';
import { getTimeframeLength } from '../../market/bars/timeframes';
import { ex } from '../../market/ex';
import { liq } from '../../market/liq';
import type { LiquidationFeed } from '../../market/liquidations/types';
import { getTimingOverride } from '../../views/markets/kit/page-session';
import { demo } from '../demo/accounts';
import { getQuoteUnlessOnHold } from '../demo/prices';
import { signal } from './engine/signal';
import { getTradingTerms } from './engine/terms';
import { coinOf } from './history';
import { formatDollars, enter, exitPosition, type BotReporter } from './orders';
import { settings } from './settings';

export class LiveBot {
  /** The line that the panel shows. */
  state = T('Бот ждёт сигнал');
  /** It can't trade: the server doesn't answer or has never recorded a liquidation, or no prices come. */
  hasNoData = false;
  private recording = false;
  private readonly length: number;
  /** The id of the newest liquidation seen; null before the first answer. */
  private last: number | null = null;
  private candle = { t: 0, l: 0, s: 0, fired: false };
  /** When the bot opened the position that it holds. */
  private openAt: number | null = null;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private stopped = false;
  /** Its chart may be off the page, and nobody else asks for the price then. */
  private readonly unwatch: () => void;

  constructor(
    private readonly widget: AssetChart,
    private readonly reporter: BotReporter,
  ) {
    const { dep, thr, tf } = settings();
    this.length = getTimeframeLength(tf || widget.state.tf);
    const { src, sym } = widget.source.own;
    this.unwatch = subscribeToMarket(ex.marketKey(src, sym));
    if (!demo().funded()) demo().fund(dep);
    reporter.say(T('Бот запущен: {c}, порог {v}', { c: coinOf(widget), v: formatDollars(thr) }));
    widget.setTrade(true);
    void this.poll();
  }

  stop(): void {
    this.stopped = true;
    clearTimeout(this.timer);
    this.unwatch();
  }

  private async poll(): Promise<void> {
    const after = this.last === null ? [] : [`after=${this.last}`];
    let behind = false;
    try {
      this.recording ||= (await liq.summary(['h=1'])).since != null;
      if (this.stopped) return;
      const answer = await liq.feed([`sym=${encodeURIComponent(coinOf(this.widget))}`, 'limit=200', ...after]);
      if (this.stopped) return;
      behind = this.count(answer);
      if (!behind && isAutomaticWorkAllowed()) this.act();
    } catch (error) {
      if (this.stopped) return;
      this.hasNoData = true;
      this.state = T('Нет связи с сервером: {e}', { e: errorMessage(error) });
    }
    this.timer = setTimeout(() => void this.poll(), behind ? 0 : getTimingOverride('QZ_LIQBOT_MS', 5000));
    this.reporter.draw();
  }

  /** What happened before the start doesn't count. Answers whether the server has more at once. */
  private count({ items, last, more, gap }: LiquidationFeed): boolean {
    const t = Math.floor(Date.now() / this.length) * this.length;
    if (this.candle.t !== t) this.candle = { t, l: 0, s: 0, fired: false };
    const seen = this.last;
    const fresh = seen === null ? [] : items.filter(({ id }) => id > seen);
    for (const { at, side, usd } of fresh) if (at >= t && usd > 0) this.candle[side === 'long' ? 'l' : 's'] += usd;

    // The cursor follows the whole record: left at this coin's last event, it would fall too far behind in a quiet hour.
    const behind = Boolean(more && !gap) && fresh.length > 0;
    this.last = Math.max(behind ? 0 : last, ...items.map(({ id }) => id));
    return behind;
  }

  /** None while quotes have stopped, as they do in a hidden tab: a trade at the price from before a wave would win the wave. */
  private price(): number | null {
    const quote = getQuoteUnlessOnHold(this.widget.paperKey());
    return quote && isFreshEnoughToTrade(quote.ts) ? quote.p : null;
  }

  private act(): void {
    const { widget, candle } = this;
    const { say } = this.reporter;
    const account = demo();
    const key = widget.paperKey();
    const cfg = settings();
    const now = Date.now();
    const price = this.price();
    const due = this.openAt !== null && now - this.openAt >= getTradingTerms(cfg).bars * this.length;
    if (due && price) exitPosition(account, key, price, now, say);
    if (!account.position(key)) {
      this.openAt = null;
      const side = !candle.fired && signal(candle, cfg);
      if (side && price) {
        candle.fired = true;
        if (enter(account, widget, side, price, now, cfg, say, getTradingTerms(cfg).deposit).ok) this.openAt = now;
      }
    }
    const sums = { l: formatDollars(candle.l), s: formatDollars(candle.s), t: formatDollars(cfg.thr) };
    this.hasNoData = !this.recording || !price;
    if (!this.recording) this.state = T('Нет данных о ликвидациях');
    else this.state = price ? T('В этой свече: лонги {l}, шорты {s} · порог {t}', sums) : T('Бот ждёт свежую цену');
  }
}

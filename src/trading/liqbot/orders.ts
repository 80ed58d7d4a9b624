/**
 * Opens and closes the bot's positions on a paper account. The account itself executes the stop loss and take profit.
 */
import type { AssetChart } from '../../charts/widgets/asset/asset-chart';
import { T } from '../../foundation/i18n';
import type { PaperAccount } from '../account/account';
import { LEVERAGES, roundToSignificantDigits, getBuyOrSellSign } from '../account/record';
import type { OrderResult } from '../account/types';
import { getTradablePrice } from '../demo/prices';
import { getTradingTerms } from './engine/trading-terms';
import type { LiquidationBotSettings, Side } from './engine/types';
import { formatPrice, formatQuantity } from '../../foundation/text/numbers';
import { formatMoney } from '../../foundation/text/money';

type LogMessage = (text: string) => void;

/** Receives log messages and updates the panel while a bot trades. */
export interface BotReporter {
  say: LogMessage;
  draw(): void;
}

export const getDirectionWord = (side: Side): string => (side === 'buy' ? T('лонг') : T('шорт'));

/** Formats dollars, with cents only for amounts below 100. */
export function formatDollars(dollars: number, showsPlusSign = false): string {
  return formatMoney(dollars, 'USD', { dec: Math.abs(dollars) < 100 ? 2 : 0, sign: showsPlusSign });
}

/**
 * Opens a position. `maxFunds` limits the funds from which its size is computed, because the user may trade with the
 * same account.
 */
export function openBotPosition(
  account: PaperAccount,
  widget: Pick<AssetChart, 'paperKey' | 'tradeCtx'>,
  side: Side,
  price: number,
  time: number,
  settings: Partial<LiquidationBotSettings>,
  log: LogMessage,
  maxFunds = Infinity,
): OrderResult {
  const key = widget.paperKey();
  const { leverage, size, stop, take } = getTradingTerms(settings);
  const lev = LEVERAGES.findLast((allowed) => allowed <= Math.round(leverage)) ?? 1;

  const priceOf = (other: string) => (other === key ? price : getTradablePrice(other));
  const qty = roundToSignificantDigits((Math.min(maxFunds, account.free(priceOf)) * size * lev) / price, 6);
  const level = (distance: number): number =>
    distance && roundToSignificantDigits(price * (1 + getBuyOrSellSign(side) * distance), 10);
  const title = widget.tradeCtx().title();
  const result = account.place({
    key,
    title,
    side,
    type: 'market',
    qty,
    lev,
    mkt: price,
    t: time,
    tp: level(take),
    sl: level(-stop),
    priceOf,
  });
  log(
    result.ok
      ? T('Вход: {s} {q} по {p}', { s: getDirectionWord(side), q: formatQuantity(qty), p: formatPrice(price) })
      : T('Вход не выполнен: {e}', { e: result.error }),
  );
  return result;
}

export function closePositionAfterTimeLimit(
  account: PaperAccount,
  instrumentKey: string,
  price: number,
  time: number,
  log: LogMessage,
): void {
  if (account.close(instrumentKey, price, time)) log(T('Выход по времени: {p}', { p: formatPrice(price) }));
}

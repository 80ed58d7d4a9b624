/**
 * All texts and formatted figures of a trade card: those on its picture, and the text that is sent with the picture
 * when the user shares it.
 */
import { T } from '../../foundation/i18n';
import { formatMoney, formatUsd } from '../../foundation/text/money';
import { formatQuantity, MINUS, formatPercent, getFormattedNumberSign } from '../../foundation/text/numbers';
import { formatDate } from '../../foundation/time/date-text';
import { type DisplayedTradeResult, type TradeCardData, getTradeCardResult } from './trade-card-data';

export type TradeCardRow = readonly [label: string, value: string];

export interface TradeCardTexts {
  res: DisplayedTradeResult | null;
  /** False if the trade made a loss; true for a gain, for a result of zero, and if the result is unknown. */
  good: boolean;
  /** The word for a purchase or a sale, in capital letters. */
  kind: string;
  /** The first letters of the ticker, shown while the asset's logo is missing. */
  letters: string;
  /** The line below the ticker: the traded units, or the asset's name if the user hides the quantity. */
  under: string;
  /**
   * The trade's result in large type: in dollars, or in per cent if the user hides the dollars. Empty if the result is
   * unknown.
   */
  figure: string;
  /**
   * The trade's result in per cent, shown below the result in dollars. Empty if the user hides the dollars or if the
   * percentage is unknown.
   */
  pill: string;
  /**
   * The trade's result in per cent with one decimal, for a screen that is part of the card's background. "▼" if the
   * percentage is unknown.
   */
  score: string;
  rows: TradeCardRow[];
  /** The text that is shared with the image. */
  text: string;
}

function markApproximate(text: string, approx: boolean | undefined): string {
  return approx ? `${text} ≈` : text;
}

function formatResultPercent(result: DisplayedTradeResult | null, decimals: number): string {
  return result?.pct == null ? '' : markApproximate(formatPercent(result.pct, decimals), result.approx);
}

/** Formats the price of a trade. A price of zero is written as "0,00" and not with eight decimals. */
function formatTradePrice(price: number): string {
  return price ? formatUsd(price) : formatMoney(0);
}

function createSaleRows({ res: result, price, sum, show }: TradeCardData): (TradeCardRow | false)[] {
  const cost = result?.cost ?? 0;
  return [
    result?.avg != null && [T('Цена покупки'), markApproximate(formatTradePrice(result.avg), result.approx)],
    [T('Цена продажи'), formatTradePrice(price)],
    show.cost && cost > 0 && [T('Куплено на'), markApproximate(formatMoney(cost), result?.approx)],
    show.cost && [T('Сумма продажи'), formatMoney(sum)],
  ];
}

function createPurchaseRows(
  { price, sum, show }: TradeCardData,
  result: DisplayedTradeResult | null,
): (TradeCardRow | false)[] {
  return [
    [T('Цена покупки'), formatTradePrice(price)],
    result?.now !== undefined && [T('Цена сейчас'), formatUsd(result.now)],
    show.cost && [T('Куплено на'), formatMoney(sum)],
  ];
}

function createSharedText({ sell, qty, ticker, price, show }: TradeCardData, figure: string, pill: string): string {
  const trade = [
    sell ? T('Продажа') : T('Покупка'),
    show.cost && formatQuantity(qty),
    ticker,
    '×',
    formatTradePrice(price),
  ];
  const result = sell && figure ? ['·', T('Результат'), figure, pill && `(${pill})`] : [];
  return [...trade, ...result].filter(Boolean).join(' ');
}

export function createTradeCardTexts(data: TradeCardData): TradeCardTexts {
  const result = getTradeCardResult(data);
  const { sell, ticker, show } = data;
  const amount = result ? markApproximate(formatMoney(result.pnl, 'USD', { sign: true }), result.approx) : '';
  const percent = formatResultPercent(result, 2);
  const [figure, pill] = show.pnl ? [amount, percent] : [percent, ''];
  const units = formatQuantity((sell ? data.gave : data.got) ?? data.qty);
  const timeRow: TradeCardRow = [T('Дата и время'), [formatDate(data.d), data.time].filter(Boolean).join(', ')];
  return {
    res: result,
    // The signs are those of the rounded figures, since a sale at the purchase price may result in a loss of a tiny
    // fraction of a cent.
    good: getFormattedNumberSign(amount) >= 0 && getFormattedNumberSign(percent) >= 0,
    kind: sell ? T('ПРОДАЖА') : T('ПОКУПКА'),
    letters: [...ticker.replace(/(?<=.)on$/, '')].slice(0, 4).join(''),
    under: show.cost ? `${sell ? MINUS : '+'}${units} ${ticker}` : data.name,
    figure,
    pill,
    score: formatResultPercent(result, 1) || '▼',
    rows: [timeRow, ...(sell ? createSaleRows(data) : createPurchaseRows(data, result))].filter((row) => row !== false),
    text: createSharedText(data, figure, pill),
  };
}

export function getTradeCardCaption(data: TradeCardData): string {
  return createTradeCardTexts(data).text;
}

export function createTradeCardFileName({ sell, ticker, d, time }: TradeCardData): string {
  const dateAndTime = time ? `${d}-${time.replace(':', '')}` : d;
  return `Jovimar-${sell ? 'sell' : 'buy'}-${ticker.replace(/[^A-Za-z0-9]/g, '')}-${dateAndTime}.png`;
}

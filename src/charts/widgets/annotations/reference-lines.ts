/**
 * Horizontal lines on an instrument's chart: the average purchase price, price alerts, and the alert or liquidation for
 * which the chart was opened.
 */
import { openQuoteChart } from '../../../app/quotes/quote-sheet';
import { T } from '../../../foundation/i18n';
import { QZ } from '../../../foundation/qz';
import { isOlderThan } from '../../../foundation/time/age';
import { MINUTE } from '../../../foundation/time/durations';
import { isTradingViewInstrument } from '../../../market/archive/instruments';
import { ex } from '../../../market/ex';
import { AVERAGE_EXCHANGE, DEFAULT_EXCHANGE } from '../../../market/exchanges/exchanges';
import { isSameCoin } from '../../../market/exchanges/renamed-coins';
import { liq } from '../../../market/liq';
import type { Instrument, QuoteItem } from '../../../market/types';
import type { ValueFormatter, ReferenceLine } from '../../model/types';
import { findAssetOfInstrument, getChartCurrencyPerDollar } from './find-assets';
import { formatTime } from '../../../foundation/time/clock';
import { formatNumber, formatPercent } from '../../../foundation/text/numbers';

export const LINE_COLOURS = {
  average: '#F5C451',
  alert: '#FF9F43',
  fired: '#FFB020',
  off: '#8A96AD',
  long: '#FF4D5E',
  short: '#22C97A',
};
/** How long charts highlight the price of an alert or a liquidation after the user has opened it. */
const FOCUS_DURATION = 30 * MINUTE;

interface AlertLevel {
  /** The price in dollars. */
  v: number;
  cond: unknown;
  fired?: boolean;
}

/**
 * What the user sees after opening an alert: the chart of the asset `a` with the alert's price `level`, or the chart of
 * the quote `q`.
 */
export interface AlertTarget {
  a?: string;
  level?: AlertLevel | null;
  q?: QuoteItem;
}

export interface Liquidation {
  /** The coin's ticker. */
  sym: string;
  price: number;
  side: 'long' | 'short';
  usd: number;
  ex: string;
  at: number;
}

/** `rule` is the id of the alert that waits for this price; undefined if the alert has already fired. */
let alertFocus: { asset: string; level: AlertLevel; rule: string | undefined; since: number } | null = null;
let liqFocus: { liquidation: Liquidation; since: number } | null = null;

/**
 * Highlights an alert's price on the asset's chart for a while. If `target` has no asset or price, the earlier
 * highlight is removed.
 */
export function highlightAlertPrice(target: AlertTarget | null | undefined): void {
  if (!target?.a || !target.level) return void (alertFocus = null);
  const { a: asset, level } = target;
  const waiting = level.fired ? [] : listPriceAlerts(asset);
  const rule = waiting.find(({ value, cond }) => value === level.v && cond === level.cond)?.id;
  alertFocus = { asset, level, rule, since: Date.now() };
}

/**
 * Returns the highlighted price of the asset. If an alert waited for this price, the alert's present price is returned,
 * because the alert may have fired, or have been changed or deleted since.
 */
function getHighlightedLevel(assetId: string): AlertLevel | null {
  if (alertFocus?.asset !== assetId || isOlderThan(alertFocus.since, FOCUS_DURATION)) return null;
  const { rule, level } = alertFocus;
  if (!rule) return level;
  const target = QZ.alerts?.chartOf({ alert: rule });
  return (target?.a === assetId && target.level) || null;
}

/**
 * Makes the coin's charts show the price of a liquidation for a while. Call this function before opening the chart.
 * Null removes the line.
 */
export function highlightLiquidationPrice(liquidation: Liquidation | null | undefined): void {
  liqFocus = liquidation ? { liquidation, since: Date.now() } : null;
}

/**
 * Opens what an alert watches: the details of an asset, or the chart of a quote. For an asset, the chart in its details
 * highlights the alert's price.
 */
export function openAlertTarget(
  target: AlertTarget | null | undefined,
  event?: Pick<MouseEvent, 'ctrlKey' | 'metaKey'>,
): void {
  if (!target) return;
  highlightAlertPrice(target);
  if (target.a) QZ.forms?.assetDetail?.(target.a);
  else if (QZ.term?.enabled()) QZ.term.open(target, { newTab: Boolean(event?.ctrlKey || event?.metaKey) });
  else openQuoteChart(target.q);
}

export function createPurchasePriceLine(averagePrice: number, formatPrice: ValueFormatter): ReferenceLine {
  const name = `${T('Ср. цена')} ${formatPrice(averagePrice)}`;
  return {
    v: averagePrice,
    color: LINE_COLOURS.average,
    label: (last) => (last && last > 0 ? `${name} · ${formatPercent(last / averagePrice - 1, 1)}` : name),
  };
}

function listPriceAlerts(assetId: string) {
  const { alerts } = QZ;
  return alerts?.list().filter((rule) => rule.type === 'price' && alerts.idInOpen(rule) === assetId) ?? [];
}

function getAlertLevels(assetId: string): AlertLevel[] {
  return listPriceAlerts(assetId).flatMap(({ enabled, value, cond }) =>
    enabled && typeof value === 'number' && value > 0 ? [{ v: value, cond }] : [],
  );
}

export function createAlertLines(
  inst: Instrument | null | undefined,
  fmt: ValueFormatter = formatNumber,
): ReferenceLine[] {
  const asset = findAssetOfInstrument(inst);
  const rate = asset && getChartCurrencyPerDollar(asset);
  if (!asset || !rate) return [];
  const line = ({ v, cond }: AlertLevel, name: string, color: string, focus: boolean): ReferenceLine => ({
    v: v * rate,
    color,
    focus,
    label: `🔔 ${name} ${cond === 'below' ? '≤' : '≥'} ${fmt(v * rate)}`,
  });
  const opened = getHighlightedLevel(asset.id);
  const isOpened = ({ v }: AlertLevel): boolean =>
    opened !== null && Math.abs(v - opened.v) <= Math.abs(opened.v) * 1e-9;
  const lines = getAlertLevels(asset.id).map((level) =>
    line(level, T('Оповещение'), LINE_COLOURS.alert, isOpened(level)),
  );
  if (!opened || lines.some(({ focus }) => focus)) return lines;
  const [name, color] = opened.fired ? [T('Сработало'), LINE_COLOURS.fired] : [T('Выключено'), LINE_COLOURS.off];
  return [...lines, line(opened, name, color, true)];
}

/**
 * Returns a list with one line, which marks the price of the liquidation for which a chart was opened. The list is
 * empty for charts of other coins, for charts with prices from TradingView, and after `FOCUS_DURATION`.
 */
export function createLiquidationLines(inst: Instrument | null | undefined): ReferenceLine[] {
  if (!liqFocus || isOlderThan(liqFocus.since, FOCUS_DURATION) || !inst || isTradingViewInstrument(inst)) return [];
  const { sym, price, side, usd, ex: exchange, at } = liqFocus.liquidation;
  const coin = ex.baseOf(inst.src === AVERAGE_EXCHANGE ? DEFAULT_EXCHANGE : inst.src, inst.sym);
  if (!isSameCoin(coin.toUpperCase(), sym.toUpperCase())) return [];
  const name = side === 'long' ? T('Ликвидация лонга') : T('Ликвидация шорта');
  const label = `⚡ ${name} ${liq.usd(usd)} · ${liq.exName(exchange)} · ${formatTime(at, false)}`;
  return [{ v: price, color: LINE_COLOURS[side], focus: true, label }];
}

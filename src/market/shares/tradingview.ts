/** TradingView's public services, asked as its own site asks them. */
import { net } from '../../foundation/net';
import { TRADINGVIEW_FORM_HEADERS, TRADINGVIEW_HEADERS } from './screener';

/** The chart for other sites' pages. */
export const CHART_WIDGET_URL = 'https://www.tradingview-widget.com/embed-widget/advanced-chart/';

export function requestTradingView(url: string, timeoutMs: number, body?: unknown): Promise<unknown> {
  if (body === undefined) return net.requestJson('GET', url, TRADINGVIEW_HEADERS, '', timeoutMs);
  return net.requestJson('POST', url, TRADINGVIEW_FORM_HEADERS, JSON.stringify(body), timeoutMs);
}

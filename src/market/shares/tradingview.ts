/** Sends requests to TradingView's public services with the headers of its own site. */
import { net } from '../../foundation/net';
import { TRADINGVIEW_FORM_HEADERS, TRADINGVIEW_HEADERS } from './screener';

/** The address of the chart that TradingView offers for other sites. */
export const CHART_WIDGET_URL = 'https://www.tradingview-widget.com/embed-widget/advanced-chart/';

export function requestTradingView(url: string, timeoutMs: number, body?: unknown): Promise<unknown> {
  if (body === undefined) return net.requestJson('GET', url, TRADINGVIEW_HEADERS, '', timeoutMs);
  return net.requestJson('POST', url, TRADINGVIEW_FORM_HEADERS, JSON.stringify(body), timeoutMs);
}

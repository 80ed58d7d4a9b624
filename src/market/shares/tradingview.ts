/** TradingView's public services, asked as its own site asks them. */
import { net } from '../../foundation/net';
import { AS_FORM, AS_SITE } from './screener';

/** The chart for other sites' pages. */
export const CHART_FRAME = 'https://www.tradingview-widget.com/embed-widget/advanced-chart/';

export function askTv(url: string, timeoutMs: number, body?: unknown): Promise<unknown> {
  if (body === undefined) return net.requestJson('GET', url, AS_SITE, '', timeoutMs);
  return net.requestJson('POST', url, AS_FORM, JSON.stringify(body), timeoutMs);
}

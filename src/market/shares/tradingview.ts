/** TradingView's public services, asked as its own site asks them. */
import { net } from '../../foundation/net';

export const SITE = 'https://www.tradingview.com';
/** The chart for other sites' pages. */
export const CHART_FRAME = 'https://www.tradingview-widget.com/embed-widget/advanced-chart/';

const HEADERS = { Origin: SITE, Referer: `${SITE}/` };

export function askTv(url: string, timeoutMs: number, body?: unknown): Promise<unknown> {
  if (body === undefined) return net.requestJson('GET', url, HEADERS, '', timeoutMs);
  const headers = { ...HEADERS, 'Content-Type': 'application/x-www-form-urlencoded; charset=UTF-8' };
  return net.requestJson('POST', url, headers, JSON.stringify(body), timeoutMs);
}

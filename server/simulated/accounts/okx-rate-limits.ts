/** Simulates how often OKX allows an app to request the pages of a list. */
import { SECOND } from '../../../src/foundation/time/durations';
import { type ServiceResponse, createJsonResponse } from '../service';
import type { SignedRequest } from './private-api';

interface RateLimit {
  maxRequests: number;
  periodMs: number;
}

const FUNDING_ACCOUNT_LIMIT: RateLimit = { maxRequests: 6, periodMs: SECOND };
const RATE_LIMITS = new Map<string, RateLimit>([
  ['GET /api/v5/trade/fills', { maxRequests: 60, periodMs: 2 * SECOND }],
  ['GET /api/v5/trade/fills-history', { maxRequests: 10, periodMs: 2 * SECOND }],
  ['GET /api/v5/asset/convert/history', FUNDING_ACCOUNT_LIMIT],
  ['GET /api/v5/asset/deposit-history', FUNDING_ACCOUNT_LIMIT],
  ['GET /api/v5/asset/withdrawal-history', FUNDING_ACCOUNT_LIMIT],
  ['GET /api/v5/asset/bills', FUNDING_ACCOUNT_LIMIT],
]);
const LONGEST_PERIOD_MS = Math.max(...[...RATE_LIMITS.values()].map(({ periodMs }) => periodMs));

/**
 * Returns a function that returns OKX's refusal if a request exceeds a limit. OKX counts all requests of a user. Here
 * only the further pages of one list are counted together, because many tests use the same account at the same time.
 * The time is measured without the system clock, because tests stop it.
 */
export function createOkxRateLimiter(): (
  request: Pick<SignedRequest, 'call' | 'params'>,
) => ServiceResponse | undefined {
  let recentRequests: { list: string; at: number }[] = [];
  return ({ call, params }) => {
    const limit = RATE_LIMITS.get(call);
    if (!limit || !params.has('after')) return undefined;
    const query = new URLSearchParams(params);
    query.delete('after');
    const [list, at] = [`${call}?${query}`, performance.now()];
    recentRequests = recentRequests.filter((one) => one.at > at - LONGEST_PERIOD_MS);
    const counted = recentRequests.filter((one) => one.list === list && one.at > at - limit.periodMs);
    recentRequests.push({ list, at });
    return counted.length < limit.maxRequests
      ? undefined
      : createJsonResponse({ code: '50011', msg: 'Too Many Requests', data: [] }, 429);
  };
}

/**
 * Fetches the orders that the exchange hasn't executed yet, and the coins in Earn and staking. Both are read from the
 * account that is linked to the open portfolio.
 */
import { isTransient } from '../connection/errors';
import { getFirstNonEmptyText, parseNonNegativeNumberOrZero } from '../connection/parse-fields';
import type { EarnPosition, OpenOrder } from '../connection/types';
import { EXCHANGE_ADAPTERS } from '../exchange-adapters';
import { createSignedFetch } from '../vault/call';
import { requireExchangeConnectionAndKey } from './trade';

/**
 * Fetches the open spot orders of the exchange account that is linked to the open portfolio. Throws an error if this
 * device has no key for the account.
 */
export async function fetchOpenOrders(): Promise<OpenOrder[]> {
  const { key } = requireExchangeConnectionAndKey();
  const orders = (await EXCHANGE_ADAPTERS[key.ex]?.fetchOpenOrders(createSignedFetch(key.id))) ?? [];
  return orders.map(({ inst, id, side, qty, px }) => ({
    inst: getFirstNonEmptyText(inst),
    id: getFirstNonEmptyText(id),
    side: getFirstNonEmptyText(side).toLowerCase(),
    qty: getFirstNonEmptyText(qty),
    px: parseNonNegativeNumberOrZero(px) ? getFirstNonEmptyText(px) : '',
  }));
}

/**
 * Fetches the coins that the linked exchange account holds in Earn and staking. If one of these products can't be read,
 * only the coins in the others are returned. Throws if none can be read, or if nothing was found and another attempt
 * may find something.
 */
export async function fetchEarnPositions(): Promise<EarnPosition[]> {
  const { key } = requireExchangeConnectionAndKey();
  const requests = EXCHANGE_ADAPTERS[key.ex]?.fetchEarnPositions(createSignedFetch(key.id)) ?? [];
  const read = await Promise.allSettled(requests);
  const positions = read.flatMap((one) => (one.status === 'fulfilled' ? one.value : [])).filter(({ amt }) => amt > 0);
  const failures = read.flatMap((one) => (one.status === 'rejected' ? [one.reason as unknown] : []));
  const [failure] = failures.length === read.length ? failures : failures.filter(isTransient);
  if (positions.length === 0 && failure) throw failure;
  return positions;
}

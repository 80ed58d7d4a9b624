/**
 * What public nodes refuse when they are asked without a key. The list also has nodes that the app can't use for this
 * reason, so that tests fail if one of them is added to `PUBLIC_NODES`.
 */
import { SECOND } from '../../../src/foundation/time/durations';
import { recordOrEmpty } from '../../../src/foundation/type-guards';
import { parseJson, parseResponseRowsOrEmpty } from '../../../src/linked/connection/parse-fields';
import { createJsonResponse, type ServiceRequest, type ServiceResponse } from '../service';

/** Returns the response if the node refuses the request. `client` is the IP address that sent the request. */
type RefuseRequest = (request: ServiceRequest, client: string) => ServiceResponse | undefined;

const refuseLargeBatches: RefuseRequest = ({ body }) => {
  const calls = parseResponseRowsOrEmpty(parseJson(body));
  const error = { code: 31, message: 'Batch of more than 3 requests are not allowed on free plan' };
  return calls.length > 3
    ? createJsonResponse(
        calls.map(({ id }) => ({ jsonrpc: '2.0', id, error })),
        500,
      )
    : undefined;
};

const refuseListOfTokens: RefuseRequest = ({ body }) => {
  const { id, method } = recordOrEmpty(parseJson(body));
  const error = { code: -32_602, message: 'Indexed requests require a personal token' };
  return method === 'getTokenAccountsByOwner' ? createJsonResponse({ jsonrpc: '2.0', id, error }, 403) : undefined;
};

const refuseWebPages: RefuseRequest = () =>
  createJsonResponse({ jsonrpc: '2.0', error: { code: 403, message: 'Access forbidden' } }, 403);

/** Accepts one request of each client per interval. */
function limitRate(intervalMs: number): RefuseRequest {
  const acceptedAt = new Map<string, number>();
  return ({ now }, client) => {
    if (now - (acceptedAt.get(client) ?? 0) < intervalMs)
      return createJsonResponse({ ok: false, error: 'Too many requests' }, 429);
    acceptedAt.set(client, now);
    return undefined;
  };
}

/** The refusals by the node's address, as in `PUBLIC_NODES`. */
export const REFUSALS: Readonly<Record<string, RefuseRequest | undefined>> = {
  'eth.drpc.org': refuseLargeBatches,
  'polygon.drpc.org': refuseLargeBatches,
  'solana-rpc.publicnode.com': refuseListOfTokens,
  'api.mainnet-beta.solana.com': refuseWebPages,
  'tonapi.io': limitRate(4 * SECOND),
  'toncenter.com': limitRate(SECOND),
};

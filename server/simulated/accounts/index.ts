/**
 * The simulated accounts, one on OKX and one on Binance. Orders that users place there are lost when the server stops.
 */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { type Static, Type } from 'typebox';
import { createBodyValidationOptions } from '../../requests/kit/body';
import { binancePrivateApi } from './binance';
import { DEMO_KEY_STATUSES } from './demo-keys';
import { okxPrivateApi } from './okx';
import { createOkxRateLimiter } from './okx-rate-limits';
import { createTradingAccountSimulation } from './trading-account';

export const ACCOUNTS_PATH = '/simulated/accounts';

const AccountRequestSchema = Type.Object({
  ex: Type.Enum(['okx', 'binance']),
  signer: Type.Enum(DEMO_KEY_STATUSES),
  host: Type.Optional(Type.String()),
  call: Type.String(),
  /** The parameters as a query string, also for a POST request. */
  params: Type.String(),
});

/** The data of a signed request to an exchange, without its signature. */
export type AccountRequest = Static<typeof AccountRequestSchema>;
export type SendAccountRequest = (request: AccountRequest) => { status: number; text: string };

export function createSimulatedAccountApi(clock: () => number = Date.now): SendAccountRequest {
  const accounts = { okx: createTradingAccountSimulation('okx'), binance: createTradingAccountSimulation('binance') };
  const refuseTooFastRequest = createOkxRateLimiter();
  return ({ ex, params, ...rest }) => {
    const now = clock();
    const request = { ...rest, account: accounts[ex](now), params: new URLSearchParams(params), now };
    const { status, body } =
      ex === 'okx' ? (refuseTooFastRequest(request) ?? okxPrivateApi(request)) : binancePrivateApi(request);
    return { status, text: String(body) };
  };
}

export function simulatedAccountRoutes(): FastifyPluginAsyncTypebox {
  const sendRequest = createSimulatedAccountApi();
  return async (api) =>
    void api.post(ACCOUNTS_PATH, createBodyValidationOptions(AccountRequestSchema.properties), async ({ body }) =>
      sendRequest(body),
    );
}

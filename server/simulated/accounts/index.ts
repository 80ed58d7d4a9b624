/** One account on OKX and one on Binance. What people order there lasts until the server stops. */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { type Static, Type } from 'typebox';
import { withBodySchema } from '../../requests/kit/body';
import { binancePrivateApi } from './binance';
import { SIGNERS } from './demo-keys';
import { okxPrivateApi } from './okx';
import { createTradingAccount } from './trading-account';

export const ACCOUNTS_PATH = '/simulated/accounts';

const Request = Type.Object({
  ex: Type.Enum(['okx', 'binance']),
  signer: Type.Enum(SIGNERS),
  host: Type.Optional(Type.String()),
  call: Type.String(),
  /** Written as a query, whatever the method. */
  params: Type.String(),
});

/** What a vault would send to an exchange, and what that would answer. */
export type AccountRequest = Static<typeof Request>;
export type AskAccount = (request: AccountRequest) => { status: number; text: string };

export function createSimulatedAccounts(clock: () => number = Date.now): AskAccount {
  const accounts = { okx: createTradingAccount('okx'), binance: createTradingAccount('binance') };
  return ({ ex, params, ...rest }) => {
    const now = clock();
    const request = { ...rest, account: accounts[ex](now), params: new URLSearchParams(params), now };
    const { status, body } = (ex === 'okx' ? okxPrivateApi : binancePrivateApi)(request);
    return { status, text: String(body) };
  };
}

export function simulatedAccountRoutes(): FastifyPluginAsyncTypebox {
  const ask = createSimulatedAccounts();
  return async (api) => void api.post(ACCOUNTS_PATH, withBodySchema(Request.properties), async ({ body }) => ask(body));
}

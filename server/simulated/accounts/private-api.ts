/** The type of a signed request, and the formats that the simulated private APIs of OKX and Binance share. */
import type { ServiceResponse } from '../service';
import type { SpotAccount } from './account';
import type { DemoKeyStatus } from './demo-keys';

export interface SignedRequest {
  account: SpotAccount;
  signer: DemoKeyStatus;
  /** The host name to which the request is sent. OKX has several sites, and a key is valid on only one of them. */
  host?: string | undefined;
  /** The method and the path, such as "GET /api/v3/account". */
  call: string;
  /** The parameters from the query or the body. */
  params: URLSearchParams;
  now: number;
}

export type PrivateApi = (request: SignedRequest) => ServiceResponse;

/**
 * Formats an amount with eight decimals and without an exponent. Negative amounts are rounding errors and become zero.
 */
export function formatWithEightDecimals(value: number): string {
  return Math.max(0, value).toFixed(8);
}

export function createTransactionId(timestamp: number): string {
  return `0x${timestamp.toString(16).repeat(6).slice(0, 64)}`;
}

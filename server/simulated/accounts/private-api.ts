/** What the private interfaces of the two exchanges share. */
import type { ServiceAnswer } from '../service';
import type { Account } from './account';
import type { Signer } from './demo-keys';

export interface SignedRequest {
  account: Account;
  signer: Signer;
  /** The site that was asked. */
  host?: string | undefined;
  /** As "GET /api/v3/account". */
  call: string;
  /** Of the query, or of the body. */
  params: URLSearchParams;
  now: number;
}

export type PrivateApi = (request: SignedRequest) => ServiceAnswer;

/** Eight decimals, never an exponent. */
export function units(value: number): string {
  return Math.max(0, value).toFixed(8);
}

export function txId(ts: number): string {
  return `0x${ts.toString(16).repeat(6).slice(0, 64)}`;
}

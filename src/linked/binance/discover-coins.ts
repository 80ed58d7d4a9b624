/**
 * Binance tells trades only pair by pair, so a coin that was bought and wholly sold has to be named by something else.
 * These records do: what was left of it and turned into BNB, what it paid out, what lies staked for a term.
 */
import { recordOrEmpty } from '../../foundation/type-guards';
import { getLinkErrorCode, isRefusal } from '../link/errors';
import { toCoinCode, type ResponseRow, toRows } from '../link/parse-fields';
import type { SignedFetch } from '../link/types';
import { get } from './get';

const RECORDS: readonly (readonly [path: string, query: string, codes: (body: ResponseRow) => unknown[]])[] = [
  [
    '/sapi/v1/asset/dribblet',
    '',
    ({ userAssetDribblets: times }) =>
      toRows(times).flatMap(({ userAssetDribbletDetails: coins }) => toRows(coins).map(({ fromAsset }) => fromAsset)),
  ],
  ['/sapi/v1/asset/assetDividend', 'limit=500', ({ rows }) => toRows(rows).map(({ asset }) => asset)],
  ['/sapi/v1/simple-earn/locked/position', 'size=100', ({ rows }) => toRows(rows).map(({ asset }) => asset)],
];

/** A record that Binance refuses to the key or doesn't have, or that the host doesn't ask for, names nothing. */
export async function discoverCoins(ask: SignedFetch): Promise<string[]> {
  const found = await Promise.all(
    RECORDS.map(async ([path, query, codes]) => {
      try {
        return codes(recordOrEmpty(await get(ask, path, query)));
      } catch (error) {
        if (isRefusal(error) || ['denied', 'bad'].includes(getLinkErrorCode(error))) return [];
        throw error;
      }
    }),
  );
  return [...new Set(found.flat().map(toCoinCode))].filter((code) => /^[A-Z0-9]{1,20}$/.test(code));
}

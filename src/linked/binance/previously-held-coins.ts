/**
 * Finds coins that an account may have traded in the past. Binance only returns trades for a given pair, so coins that
 * were sold completely must be found in other lists: small balances converted to BNB, dividends, and coins locked in
 * Earn.
 */
import { recordOrEmpty } from '../../foundation/type-guards';
import { getExchangeErrorCode, isPermanentExchangeRefusal } from '../connection/errors';
import { toCoinCode, type ResponseRow, parseResponseRowsOrEmpty } from '../connection/parse-fields';
import type { SignedFetch } from '../connection/types';
import { fetchFromBinance } from './binance-client';

const COIN_LISTS: readonly (readonly [path: string, query: string, codes: (body: ResponseRow) => unknown[]])[] = [
  [
    '/sapi/v1/asset/dribblet',
    '',
    ({ userAssetDribblets: times }) =>
      parseResponseRowsOrEmpty(times).flatMap(({ userAssetDribbletDetails: coins }) =>
        parseResponseRowsOrEmpty(coins).map(({ fromAsset }) => fromAsset),
      ),
  ],
  ['/sapi/v1/asset/assetDividend', 'limit=500', ({ rows }) => parseResponseRowsOrEmpty(rows).map(({ asset }) => asset)],
  [
    '/sapi/v1/simple-earn/locked/position',
    'size=100',
    ({ rows }) => parseResponseRowsOrEmpty(rows).map(({ asset }) => asset),
  ],
];

/**
 * Returns the codes of coins that the account may have traded in the past. Lists are skipped if the key may not read
 * them, the native host doesn't allow them, or the response is invalid.
 */
export async function findPreviouslyHeldCoins(signedFetch: SignedFetch): Promise<string[]> {
  const found = await Promise.all(
    COIN_LISTS.map(async ([path, query, codes]) => {
      try {
        return codes(recordOrEmpty(await fetchFromBinance(signedFetch, path, query)));
      } catch (error) {
        if (isPermanentExchangeRefusal(error) || ['denied', 'bad'].includes(getExchangeErrorCode(error))) return [];
        throw error;
      }
    }),
  );
  return [...new Set(found.flat().map(toCoinCode))].filter((code) => /^[A-Z0-9]{1,20}$/.test(code));
}

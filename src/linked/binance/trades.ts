/** Fetches trades from Binance, which returns them for one pair at a time, starting from the id of a trade. */
import { NEGLIGIBLE_QUANTITY, DOLLAR_LIKE_CURRENCIES } from '../connection/coins';
import {
  toCoinCode,
  parseNumberOrZero,
  parseNonNegativeNumberOrZero,
  type ResponseRow,
  parseResponseRowsOrEmpty,
  getFirstNonEmptyText,
} from '../connection/parse-fields';
import type { SignedFetch, Trade } from '../connection/types';
import { fetchFromBinance } from './binance-client';
import type { TradingPair } from './pairs';

const PAGE = 1000;

function parseTrade({ sym, b, q }: TradingPair, row: ResponseRow): Trade {
  return {
    id: `b${sym}-${getFirstNonEmptyText(row['id'])}`,
    n: parseNumberOrZero(row['id']),
    ts: parseNumberOrZero(row['time']),
    base: b,
    quote: q,
    side: row['isBuyer'] === true ? 'buy' : 'sell',
    qty: parseNonNegativeNumberOrZero(row['qty']),
    px: parseNonNegativeNumberOrZero(row['price']),
    fee: parseNonNegativeNumberOrZero(row['commission']),
    feeCcy: toCoinCode(row['commissionAsset']),
  };
}

/**
 * Fetches all trades in a pair, beginning with the id `fromId`. The newest ones come last, so none may be left out: the
 * units that they have sold would look like a withdrawal.
 */
export async function fetchAccountTradesFromId(
  signedFetch: SignedFetch,
  pair: TradingPair,
  fromId = 0,
): Promise<Trade[]> {
  const all: Trade[] = [];
  for (let from = Math.max(0, Math.floor(fromId)), next = 0; ; from = next) {
    const page = parseResponseRowsOrEmpty(
      await fetchFromBinance(signedFetch, '/api/v3/myTrades', `symbol=${pair.sym}&fromId=${from}&limit=${PAGE}`),
    );
    all.push(...page.map((row) => parseTrade(pair, row)));
    next = (all.at(-1)?.n ?? 0) + 1;
    if (page.length < PAGE || next <= from) return all.filter(({ qty, px }) => qty && px);
  }
}

/**
 * Returns the average cost of a held unit in dollars. Only trades against dollars and dollar stablecoins count. Returns
 * null if these trades leave no units.
 */
export function calculateAverageCost(all: readonly Trade[], code: string): number | null {
  const own = all.filter(({ base, quote }) => base === code && DOLLAR_LIKE_CURRENCIES.has(quote));
  let held = 0;
  let cost = 0;
  for (const { side, qty, px, fee, feeCcy } of own.toSorted((a, b) => a.ts - b.ts || (a.n ?? 0) - (b.n ?? 0))) {
    const feeUnits = feeCcy === code ? fee : 0;
    if (side === 'buy') {
      cost += qty * px + (DOLLAR_LIKE_CURRENCIES.has(feeCcy) ? fee : 0);
      held += qty - feeUnits;
    } else {
      const left = Math.max(0, held - qty - feeUnits);
      cost = held > NEGLIGIBLE_QUANTITY ? (cost * left) / held : 0;
      held = left;
    }
  }
  return held > NEGLIGIBLE_QUANTITY && cost > 0 ? cost / held : null;
}

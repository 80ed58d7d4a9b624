/** Creates the diary's operations from the trades, deposits and withdrawals of an account. */
import type { Operation } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { NEGLIGIBLE_QUANTITY, PREDEFINED_STABLECOINS, DOLLAR_LIKE_CURRENCIES } from '../connection/coins';
import { findConnectionType, isWallet } from '../connection/exchanges';
import type { AccountTransfer, Trade } from '../connection/types';
import { type LinkedAccount, createOperationId, setOperationTime } from './linked-account';

type UndatedOperation = Omit<Operation, 'd' | 't'>;

function createDollarTradeOp(account: LinkedAccount, id: string, trade: Trade): UndatedOperation {
  const { base, quote, side, qty, px, fee, feeCcy, ts } = trade;
  const coin = account.ensureAsset(base);
  const inAsset = feeCcy === base;
  const settlesInUsdt = findConnectionType(account.connection.ex)?.settlesInUsdt && !PREDEFINED_STABLECOINS.has(quote);
  return {
    id,
    type: side,
    asset: coin.id,
    qty,
    price: px,
    fund: account.ensureAsset(settlesInUsdt ? 'USDT' : quote).id,
    fee: feeCcy && !inAsset ? fee * (account.getPriceAt(feeCcy, ts) || account.getCurrentPrice(feeCcy)) : fee,
    feeIn: inAsset ? 'asset' : 'quote',
    cat: account.getCategory(coin),
    payCat: account.fund,
    api: 'trade',
  };
}

/**
 * Returns the dollar price of the currency in which a trade was paid. If its closing price isn't known, the price is
 * calculated from that of the traded coin. Current prices are the last resort. Returns 0 if no price is known, or if
 * the diary looks it up itself.
 */
function getQuotePrice(account: LinkedAccount, { base, quote, px, ts }: Trade): number {
  return (
    account.getClosingPrice(quote, ts) ||
    account.getClosingPrice(base, ts) / px ||
    account.getPriceAt(quote, ts) ||
    account.getPriceAt(base, ts) / px
  );
}

/**
 * Creates the operation of a trade between two coins. Both sides have the same value. A fee in a third coin isn't
 * recorded here; the next correction covers it.
 */
function createCoinTradeOp(account: LinkedAccount, id: string, trade: Trade): UndatedOperation {
  const { base, quote, side, qty, px, fee, feeCcy } = trade;
  const quotePrice = getQuotePrice(account, trade);
  const sides = [
    { code: base, asset: account.ensureAsset(base), units: qty, price: px * quotePrice },
    { code: quote, asset: account.ensureAsset(quote), units: qty * px, price: quotePrice },
  ] as const;
  const [given, got] = side === 'sell' ? sides : [sides[1], sides[0]];
  return {
    id,
    type: 'transfer',
    asset: given.asset.id,
    qty: given.units + (feeCcy === given.code ? fee : 0),
    toAsset: got.asset.id,
    toQty: got.units - (feeCcy === got.code ? fee : 0),
    toCat: account.getCategory(got.asset),
    prices: quotePrice ? Object.fromEntries(sides.map(({ asset, price }) => [asset.id, price])) : {},
    api: 'trade',
  };
}

function createTradeOp(account: LinkedAccount, trade: Trade): Operation {
  const op = (DOLLAR_LIKE_CURRENCIES.has(trade.quote) ? createDollarTradeOp : createCoinTradeOp)(
    account,
    createOperationId(account.connection, 'trade', trade.id),
    trade,
  );
  if (trade.convert) op.note = 'Convert';
  return setOperationTime(op, trade.ts);
}

/**
 * Creates the operations of a deposit or withdrawal and of its fee. A transfer from an address to itself has only a
 * fee.
 */
function createTransferOps(
  account: LinkedAccount,
  { id, ts, code, kind, qty, fee, px, note }: AccountTransfer,
): Operation[] {
  const { connection } = account;
  const coin = account.ensureAsset(code);
  const assetFields = { asset: coin.id, cat: account.getCategory(coin) };
  const ops: UndatedOperation[] = [];
  const price = px || account.getPriceAt(code, ts);
  if (qty > NEGLIGIBLE_QUANTITY) {
    const [type, idKind] = kind === 'in' ? (['deposit', 'dep'] as const) : (['withdraw', 'wd'] as const);
    ops.push({
      id: createOperationId(connection, idKind, id),
      type,
      ...assetFields,
      qty,
      price,
      api: 'move',
      ...(note && { note: T(note) }),
    });
  }
  if (kind === 'out' && fee > 0) {
    const what = isWallet(connection) ? T('Комиссия сети') : T('Комиссия за вывод');
    ops.push({
      id: createOperationId(connection, 'wdfee', id),
      type: 'loss',
      ...assetFields,
      qty: fee,
      price,
      api: 'fee',
      note: what,
    });
  }
  return ops.map((op) => setOperationTime(op, ts));
}

const SORT_ORDER: Partial<Record<Operation['type'], number>> = { deposit: 0, income: 1, withdraw: 3, loss: 4 };

/**
 * Sorts operations by time. Of operations with the same time, those that add units come first: deposits, income,
 * trades, withdrawals, fees.
 */
export function sortOperationsByTime(ops: readonly Operation[]): Operation[] {
  return ops.toSorted((a, b) => a.t - b.t || (SORT_ORDER[a.type] ?? 2) - (SORT_ORDER[b.type] ?? 2));
}

/**
 * Creates the operations of all events in a time span, sorted by time. Events that are already recorded are skipped.
 */
export function createOperationsFromAccountEvents(
  account: LinkedAccount,
  isInPeriod: (ts: number) => boolean,
  recordedOps: readonly Operation[],
): Operation[] {
  const { trades, moves } = account.snapshot;
  const taken = new Set(recordedOps.map(({ id }) => id));
  const ops = [
    ...trades.filter(({ ts }) => isInPeriod(ts)).map((trade) => createTradeOp(account, trade)),
    ...moves.filter(({ ts }) => isInPeriod(ts)).flatMap((move) => createTransferOps(account, move)),
  ];
  const isNew = ({ id }: Operation): boolean => taken.size < taken.add(id).size;
  return sortOperationsByTime(ops.filter(isNew));
}

/** Simulates the owner of an account, who trades regularly. The history is the same at every start. */
import { HOUR } from '../../../src/foundation/time/durations';
import { createSeededRandomSource } from '../random';
import { SpotAccount, type BalanceChange } from './account';
import type { DemoExchange } from './demo-keys';

const OPENED_AT = Date.UTC(2025, 5, 1);
/**
 * The average time between two events of an account, such as trades. OKX has more events, so that the trades of 90 days
 * don't fit on one page of its response.
 */
const EVENT_INTERVAL = { okx: 15 * HOUR, binance: 30 * HOUR };
const COINS = {
  okx: ['BTC', 'ETH', 'SOL', 'NEAR', 'LINK', 'DOGE'],
  binance: ['BTC', 'ETH', 'BNB', 'SOL', 'XRP', 'ADA'],
};

const roundUnits = (units: number): number => Number(units.toPrecision(3));

function openAccount(ex: DemoExchange): SpotAccount {
  const account = new SpotAccount(ex);
  const first = { USDT: 14_000, USDC: 1200, BTC: 0.08, ETH: 1.5, SOL: 30 };
  for (const [code, qty] of Object.entries(first))
    account.changeBalance({ kind: 'deposit', code, qty, fee: 0 }, OPENED_AT);
  account.subscribe({ id: 'USDT001', code: 'USDT', qty: 1500 });
  account.subscribe({ id: '700101', code: 'SOL', qty: 8, term: { early: true } });
  account.subscribe({ id: '700102', code: 'ETH', qty: 0.25, term: { early: false } });
  return account;
}

/**
 * Returns a random outcome of a transfer: refused after 14 hours, or done within one hour. For deposits the caller uses
 * only the duration, because they are never refused.
 */
function createTransferOutcome(next: () => number): Pick<BalanceChange, 'takes' | 'refused'> {
  const refused = next() < 0.25;
  return { takes: Math.floor((refused ? 14 : next()) * HOUR), refused };
}

function simulateEvent(account: SpotAccount, next: () => number, ts: number): void {
  const { exchange: ex } = account;
  const [what, dollars, cash] = [next(), roundUnits(60 + next() * 540), account.getFreeAmount('USDT')];
  const money = { code: 'USDT', qty: dollars, fee: 0 };
  if (what < 0.05 || cash < 1500)
    return account.changeBalance(
      { ...money, ...createTransferOutcome(next), refused: false, kind: 'deposit', qty: 2 * dollars },
      ts,
    );
  if (what < 0.08)
    return account.changeBalance({ ...money, ...createTransferOutcome(next), kind: 'withdrawal', fee: 1 }, ts);
  if (what < 0.12 && ex === 'binance')
    return account.changeBalance({ ...money, kind: next() < 0.5 ? 'lent' : 'returned' }, ts);
  const code = COINS[ex][Math.floor(next() * COINS[ex].length)] ?? 'BTC';
  const qty = roundUnits(dollars / account.getPriceInDollars(code, ts));
  if (what > 0.98) return account.changeBalance({ kind: 'deposit', code, qty, fee: 0 }, ts);
  const side = next() < 0.48 && account.getFreeAmount(code) > 2 * qty ? 'sell' : 'buy';
  account.placeOrder({ pair: account.findTetherPair(code), side, qty }, ts, what < 0.12 ? 'convert' : 'fill');
}

/**
 * Returns a function that returns the account as it is at a given time. The time must not be earlier than in the
 * previous call.
 */
export function createTradingAccountSimulation(exchange: DemoExchange): (now: number) => SpotAccount {
  const account = openAccount(exchange);
  let eventIndex = 0;
  return (now) => {
    for (; ; eventIndex++) {
      const next = createSeededRandomSource(`${exchange}/account/${eventIndex}`);
      const ts = OPENED_AT + Math.floor((eventIndex + 0.1 + 0.8 * next()) * EVENT_INTERVAL[exchange]);
      if (ts > now) break;
      account.creditPending(ts);
      simulateEvent(account, next, ts);
    }
    account.creditPending(now);
    account.fillReachedOrders(now);
    return account;
  };
}

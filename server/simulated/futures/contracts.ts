/** The futures that three exchanges list: their streams can't be heard or understood without these lists. */
import { json, type Service } from '../service';
import { COINS } from './liquidations';

const SIZES = new Map([
  ['BTC', 0.0001],
  ['ETH', 0.01],
  ['PEPE', 1e7],
]);

/** Coins in one contract. */
export function sizeOf(coin: string): number {
  return SIZES.get(coin) ?? 10;
}

const LISTS: Readonly<Record<string, (coins: readonly string[]) => unknown>> = {
  '/v5/market/instruments-info': (coins) => ({
    retCode: 0,
    result: { list: coins.map((coin) => ({ symbol: `${coin}USDT`, status: 'Trading' })), nextPageCursor: '' },
  }),
  '/api/v5/public/instruments': (coins) => ({
    code: '0',
    data: coins.map((coin) => ({ instId: `${coin}-USDT-SWAP`, ctType: 'linear', ctVal: String(sizeOf(coin)) })),
  }),
  '/api/v4/futures/usdt/contracts': (coins) =>
    coins.map((coin) => ({ name: `${coin}_USDT`, quanto_multiplier: String(sizeOf(coin)) })),
};

/** An exchange that answers its path for the list of futures too. */
export function withFutures(spot: Service): Service {
  return (asked) => {
    const list = LISTS[asked.path];
    return list ? json(list(COINS.map(({ base }) => base))) : spot(asked);
  };
}

/**
 * The simulated lists of futures contracts on three exchanges. The server needs these lists to subscribe to
 * liquidations and to calculate their sizes.
 */
import { createJsonResponse, type SimulatedService } from '../service';
import { LIQUIDATION_COINS } from './liquidations';

const CONTRACT_SIZES = new Map([
  ['BTC', 0.0001],
  ['ETH', 0.01],
  ['PEPE', 1e7],
]);

/** Returns how many coins one contract stands for. */
export function getContractSize(coin: string): number {
  return CONTRACT_SIZES.get(coin) ?? 10;
}

const CREATE_LIST_BY_PATH: Readonly<Record<string, (coins: readonly string[]) => unknown>> = {
  '/v5/market/instruments-info': (coins) => ({
    retCode: 0,
    result: { list: coins.map((coin) => ({ symbol: `${coin}USDT`, status: 'Trading' })), nextPageCursor: '' },
  }),
  '/api/v5/public/instruments': (coins) => ({
    code: '0',
    data: coins.map((coin) => ({
      instId: `${coin}-USDT-SWAP`,
      ctType: 'linear',
      ctVal: String(getContractSize(coin)),
    })),
  }),
  '/api/v4/futures/usdt/contracts': (coins) =>
    coins.map((coin) => ({ name: `${coin}_USDT`, quanto_multiplier: String(getContractSize(coin)) })),
};

/** Returns the simulated exchange with one more response: the list of its futures contracts. */
export function withFuturesContractList(exchange: SimulatedService): SimulatedService {
  return (request) => {
    const list = CREATE_LIST_BY_PATH[request.path];
    return list ? createJsonResponse(list(LIQUIDATION_COINS.map(({ base }) => base))) : exchange(request);
  };
}

/**
 * Simulates the liquidation streams of six exchanges, each in the exchange's own format. Binance's stream sends all
 * liquidations, the others only those that were subscribed to.
 */
import { gzipSync } from 'node:zlib';
import { SECOND } from '../../../src/foundation/time/durations';
import type { ReportedLiquidation } from '../../liquidations/liquidation';
import type { ConnectSocket } from '../../data-sources/web-socket';
import { getContractSize } from './contracts';
import { generateLiquidations } from './liquidations';

interface StreamFormat {
  ex: string;
  /**
   * Returns the text that a client's subscription must contain to receive this liquidation. Not defined for an exchange
   * that sends all liquidations without a subscription.
   */
  getTopic?(liquidation: ReportedLiquidation): string;
  pong?: unknown;
  createMessage(liquidation: ReportedLiquidation): unknown;
  encode?(text: string): Buffer;
}

const getCoinAmount = ({ usd, price }: ReportedLiquidation) => usd / price;
const getContractCount = (liquidation: ReportedLiquidation) =>
  getCoinAmount(liquidation) / getContractSize(liquidation.sym);

const STREAM_FORMATS: Readonly<Record<string, StreamFormat | undefined>> = {
  'fstream.binance.com': {
    ex: 'binance',
    createMessage: (liquidation) => ({
      e: 'forceOrder',
      o: {
        s: `${liquidation.sym}USDT`,
        S: liquidation.side === 'long' ? 'SELL' : 'BUY',
        ap: String(liquidation.price),
        z: String(getCoinAmount(liquidation)),
        T: liquidation.at,
      },
    }),
  },
  'stream.bybit.com': {
    ex: 'bybit',
    getTopic: ({ sym }) => `"allLiquidation.${sym}USDT"`,
    pong: { success: true, ret_msg: 'pong', op: 'ping' },
    createMessage(liquidation) {
      const [s, S] = [`${liquidation.sym}USDT`, liquidation.side === 'long' ? 'Buy' : 'Sell'];
      return {
        topic: `allLiquidation.${s}`,
        data: [{ T: liquidation.at, s, S, v: String(getCoinAmount(liquidation)), p: String(liquidation.price) }],
      };
    },
  },
  'ws.okx.com': {
    ex: 'okx',
    getTopic: () => '"liquidation-orders"',
    pong: 'pong',
    createMessage(liquidation) {
      const side = liquidation.side === 'long' ? 'sell' : 'buy';
      const details = [
        {
          bkPx: String(liquidation.price),
          side,
          sz: String(getContractCount(liquidation)),
          ts: String(liquidation.at),
        },
      ];
      return { arg: { channel: 'liquidation-orders' }, data: [{ details, instId: `${liquidation.sym}-USDT-SWAP` }] };
    },
  },
  'ws.bitget.com': {
    ex: 'bitget',
    getTopic: () => '"liquidation"',
    pong: 'pong',
    createMessage: ({ sym, side, price, usd, at }) => ({
      action: 'update',
      data: [
        {
          symbol: `${sym}USDT`,
          side: side === 'long' ? 'buy' : 'sell',
          price: `${price}`,
          amount: `${usd}`,
          ts: `${at}`,
        },
      ],
    }),
  },
  'api.hbdm.com': {
    ex: 'htx',
    getTopic: () => '"public.*.liquidation_orders"',
    encode: gzipSync,
    createMessage({ sym, side, price, usd, at }) {
      const direction = side === 'long' ? 'sell' : 'buy';
      return {
        op: 'notify',
        data: [{ contract_code: `${sym}-USDT`, direction, price, created_at: at, trade_turnover: usd }],
      };
    },
  },
  'fx-ws.gateio.ws': {
    ex: 'gate',
    getTopic: () => '"futures.public_liquidates"',
    pong: { channel: 'futures.pong', event: '', result: null },
    createMessage(liquidation) {
      const size = String(getContractCount(liquidation) * (liquidation.side === 'long' ? -1 : 1));
      const result = {
        contract: `${liquidation.sym}_USDT`,
        price: String(liquidation.price),
        time: liquidation.at,
        size,
      };
      return { channel: 'futures.public_liquidates', event: 'update', result };
    },
  },
};

export const connectSimulatedStream: ConnectSocket = (address, _headers, handlers) => {
  const format = STREAM_FORMATS[new URL(address).hostname];
  if (!format) throw new Error(`The simulated market has no stream at ${address}`);
  const { ex, getTopic, pong, createMessage, encode = (text) => Buffer.from(text) } = format;
  const emitMessage = (message: unknown) =>
    handlers.received(encode(typeof message === 'string' ? message : JSON.stringify(message)));
  let subscriptions = '';
  let sentUntil = Date.now();
  queueMicrotask(handlers.opened);
  const timer = setInterval(() => {
    const now = Date.now();
    // After a pause, for example when the computer was asleep, only the last 30 seconds are sent.
    for (const liquidation of generateLiquidations(Math.max(sentUntil, now - 30 * SECOND), now)) {
      if (liquidation.ex === ex && subscriptions.includes(getTopic?.(liquidation) ?? ''))
        emitMessage(createMessage(liquidation));
    }
    sentUntil = now;
  }, SECOND);
  return {
    send(text) {
      if (text.includes('ping')) queueMicrotask(() => emitMessage(pong));
      else subscriptions += text;
    },
    ping: () => queueMicrotask(() => handlers.received()),
    close: () => clearInterval(timer),
  };
};

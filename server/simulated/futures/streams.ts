/**
 * Simulates the liquidation streams of six exchanges, each in the exchange's own format. A stream sends only what was
 * subscribed to.
 */
import { gzipSync } from 'node:zlib';
import { SECOND } from '../../../src/foundation/time/durations';
import type { ReportedLiquidation } from '../../liquidations/liquidation';
import type { ConnectSocket } from '../../outside/socket';
import { getContractSize } from './contracts';
import { generateLiquidations } from './liquidations';

interface Voice {
  ex: string;
  /** The text that a subscription has to contain to receive this liquidation. */
  topic?(liquidation: ReportedLiquidation): string;
  pong?: unknown;
  tell(liquidation: ReportedLiquidation): unknown;
  pack?(text: string): Buffer;
}

const coins = ({ usd, price }: ReportedLiquidation) => usd / price;
const contracts = (liquidation: ReportedLiquidation) => coins(liquidation) / getContractSize(liquidation.sym);

const VOICES: Readonly<Record<string, Voice | undefined>> = {
  'fstream.binance.com': {
    ex: 'binance',
    tell: (liquidation) => ({
      e: 'forceOrder',
      o: {
        s: `${liquidation.sym}USDT`,
        S: liquidation.side === 'long' ? 'SELL' : 'BUY',
        ap: String(liquidation.price),
        z: String(coins(liquidation)),
        T: liquidation.at,
      },
    }),
  },
  'stream.bybit.com': {
    ex: 'bybit',
    topic: ({ sym }) => `"allLiquidation.${sym}USDT"`,
    pong: { success: true, ret_msg: 'pong', op: 'ping' },
    tell(liquidation) {
      const [s, S] = [`${liquidation.sym}USDT`, liquidation.side === 'long' ? 'Buy' : 'Sell'];
      return {
        topic: `allLiquidation.${s}`,
        data: [{ T: liquidation.at, s, S, v: String(coins(liquidation)), p: String(liquidation.price) }],
      };
    },
  },
  'ws.okx.com': {
    ex: 'okx',
    topic: () => '"liquidation-orders"',
    pong: 'pong',
    tell(liquidation) {
      const side = liquidation.side === 'long' ? 'sell' : 'buy';
      const details = [
        { bkPx: String(liquidation.price), side, sz: String(contracts(liquidation)), ts: String(liquidation.at) },
      ];
      return { arg: { channel: 'liquidation-orders' }, data: [{ details, instId: `${liquidation.sym}-USDT-SWAP` }] };
    },
  },
  'ws.bitget.com': {
    ex: 'bitget',
    topic: () => '"liquidation"',
    pong: 'pong',
    tell: ({ sym, side, price, usd, at }) => ({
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
    topic: () => '"public.*.liquidation_orders"',
    pack: gzipSync,
    tell({ sym, side, price, usd, at }) {
      const direction = side === 'long' ? 'sell' : 'buy';
      return {
        op: 'notify',
        data: [{ contract_code: `${sym}-USDT`, direction, price, created_at: at, trade_turnover: usd }],
      };
    },
  },
  'fx-ws.gateio.ws': {
    ex: 'gate',
    topic: () => '"futures.public_liquidates"',
    pong: { channel: 'futures.pong', event: '', result: null },
    tell(liquidation) {
      const size = String(contracts(liquidation) * (liquidation.side === 'long' ? -1 : 1));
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
  const format = VOICES[new URL(address).hostname];
  if (!format) throw new Error(`The simulated market has no stream at ${address}`);
  const { ex, topic: getTopic, pong, tell: createMessage, pack: encode = (text) => Buffer.from(text) } = format;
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

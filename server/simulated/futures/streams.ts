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
  topic?(told: ReportedLiquidation): string;
  pong?: unknown;
  tell(told: ReportedLiquidation): unknown;
  pack?(text: string): Buffer;
}

const coins = ({ usd, price }: ReportedLiquidation) => usd / price;
const contracts = (told: ReportedLiquidation) => coins(told) / getContractSize(told.sym);

const VOICES: Readonly<Record<string, Voice | undefined>> = {
  'fstream.binance.com': {
    ex: 'binance',
    tell: (told) => ({
      e: 'forceOrder',
      o: {
        s: `${told.sym}USDT`,
        S: told.side === 'long' ? 'SELL' : 'BUY',
        ap: String(told.price),
        z: String(coins(told)),
        T: told.at,
      },
    }),
  },
  'stream.bybit.com': {
    ex: 'bybit',
    topic: ({ sym }) => `"allLiquidation.${sym}USDT"`,
    pong: { success: true, ret_msg: 'pong', op: 'ping' },
    tell(told) {
      const [s, S] = [`${told.sym}USDT`, told.side === 'long' ? 'Buy' : 'Sell'];
      return {
        topic: `allLiquidation.${s}`,
        data: [{ T: told.at, s, S, v: String(coins(told)), p: String(told.price) }],
      };
    },
  },
  'ws.okx.com': {
    ex: 'okx',
    topic: () => '"liquidation-orders"',
    pong: 'pong',
    tell(told) {
      const side = told.side === 'long' ? 'sell' : 'buy';
      const details = [{ bkPx: String(told.price), side, sz: String(contracts(told)), ts: String(told.at) }];
      return { arg: { channel: 'liquidation-orders' }, data: [{ details, instId: `${told.sym}-USDT-SWAP` }] };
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
    tell(told) {
      const size = String(contracts(told) * (told.side === 'long' ? -1 : 1));
      const result = { contract: `${told.sym}_USDT`, price: String(told.price), time: told.at, size };
      return { channel: 'futures.public_liquidates', event: 'update', result };
    },
  },
};

export const connectSimulatedStream: ConnectSocket = (address, _headers, ears) => {
  const voice = VOICES[new URL(address).hostname];
  if (!voice) throw new Error(`The simulated market has no stream at ${address}`);
  const { ex, topic, pong, tell, pack = (text) => Buffer.from(text) } = voice;
  const say = (message: unknown) =>
    ears.received(pack(typeof message === 'string' ? message : JSON.stringify(message)));
  let asked = '';
  let toldTo = Date.now();
  queueMicrotask(ears.opened);
  const timer = setInterval(() => {
    const now = Date.now();
    // After a pause, for example when the computer was asleep, only the last 30 seconds are sent.
    for (const told of generateLiquidations(Math.max(toldTo, now - 30 * SECOND), now)) {
      if (told.ex === ex && asked.includes(topic?.(told) ?? '')) say(tell(told));
    }
    toldTo = now;
  }, SECOND);
  return {
    send(text) {
      if (text.includes('ping')) queueMicrotask(() => say(pong));
      else asked += text;
    },
    ping: () => queueMicrotask(() => ears.received()),
    close: () => clearInterval(timer),
  };
};

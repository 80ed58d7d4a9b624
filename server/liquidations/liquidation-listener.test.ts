import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { WebSocketServer } from 'ws';
import { DAY, HOUR, MINUTE, SECOND } from '../../src/foundation/time/durations';
import { type ConnectSocket, createWebSocketConnector, type SocketHandlers } from '../data-sources/web-socket';
import type { DataSourceFetcher } from '../data-sources/source';
import type { ReportedLiquidation } from './liquidation';
import { LiquidationListener } from './liquidation-listener';
import { bybitStream } from './streams/bybit';

afterEach(() => void vi.useRealTimers());

const told = (T = Date.now()) => JSON.stringify({ data: [{ T, s: 'BTCUSDT', S: 'Sell', v: '2', p: '50' }] });

function listening(connect: ConnectSocket, address = bybitStream.address) {
  const listed = ['BTCUSDT'];
  const source: DataSourceFetcher = async () => {
    const list = listed.map((symbol) => ({ symbol, status: 'Trading' }));
    return { status: 200, type: 'application/json', body: Buffer.from(JSON.stringify({ result: { list } })) };
  };
  const heard: ReportedLiquidation[] = [];
  const listener = new LiquidationListener({ ...bybitStream, address }, { source, connect }, (one) => heard.push(one));
  onTestFinished(() => listener.stop());
  listener.start();
  return { listener, heard, listed };
}

function byHand(answer: (ears: SocketHandlers) => void) {
  vi.useFakeTimers({ now: HOUR * 5e5 });
  const lines: { at: number; ears: SocketHandlers; sent: string[] }[] = [];
  const connect: ConnectSocket = (_address, _headers, ears) => {
    const sent: string[] = [];
    lines.push({ at: Date.now(), ears, sent });
    queueMicrotask(() => answer(ears));
    return { send: (text) => sent.push(text), ping() {}, close: () => ears.closed('by us') };
  };
  return { lines, ...listening(connect) };
}

test('subscribes to a real socket, receives its messages, and connects again after a failure', async () => {
  const exchange = new WebSocketServer({ port: 0, host: '127.0.0.1' });
  onTestFinished(() => exchange.close());
  await once(exchange, 'listening');
  exchange.on('connection', (socket) => {
    socket.on('message', (text) => String(text).includes('BTCUSDT') && socket.send(told(), () => socket.close()));
  });
  const { heard } = listening(
    createWebSocketConnector({}),
    `ws://127.0.0.1:${(exchange.address() as AddressInfo).port}`,
  );
  await vi.waitUntil(() => heard.length === 2, 30_000);
  expect(heard[1]).toMatchObject({ ex: 'bybit', sym: 'BTC', side: 'short', usd: 100 });
});

test('the delay before the next connection grows up to five minutes, also if each one closes at once', async () => {
  const { lines, listener } = byHand((ears) => {
    ears.opened();
    ears.closed('ECONNRESET');
  });
  await vi.advanceTimersByTimeAsync(20 * MINUTE);
  const pauses = lines.slice(1).map(({ at }, i) => (at - (lines[i]?.at ?? 0)) / SECOND);
  expect(pauses).toEqual([2, 4, 8, 16, 32, 64, 128, 256, 300, 300]);
  expect(listener.status).toEqual({ connected: false, error: 'ECONNRESET' });
  listener.stop();
  expect(vi.getTimerCount()).toBe(0);
});

test('a connection without liquidations stays open if pings are answered, and subscribes to new contracts; a dead one is closed', async () => {
  const { lines, listed, listener } = byHand((ears) => ears.opened());
  await vi.advanceTimersByTimeAsync(0);
  listed.push('NEWUSDT');
  const pongs = setInterval(() => lines[0]?.ears.received(Buffer.from('{"op":"pong"}')), 20 * SECOND);
  await vi.advanceTimersByTimeAsync(HOUR + MINUTE);
  expect(lines).toHaveLength(1);
  expect(lines[0]?.sent.filter((text) => text.includes('subscribe'))).toEqual([
    '{"op":"subscribe","args":["allLiquidation.BTCUSDT"]}',
    '{"op":"subscribe","args":["allLiquidation.NEWUSDT"]}',
  ]);
  clearInterval(pongs);
  await vi.advanceTimersByTimeAsync(81 * SECOND);
  expect(listener.status).toEqual({ connected: false, error: 'no answer' });
  await vi.advanceTimersByTimeAsync(SECOND);
  expect([lines.length, listener.status]).toEqual([2, { connected: true }]);
});

test('a liquidation has the exchange’s time, however wrong the server’s clock is', async () => {
  const { lines, heard, listener } = byHand((ears) => ears.opened());
  await vi.advanceTimersByTimeAsync(0);
  for (let i = 0; i < 60; i++) lines[0]?.ears.received(Buffer.from(told(Date.now() + (i - 30) * 40 * DAY)));
  expect([heard.length, listener.status.connected]).toEqual([60, true]);
});

test('an invalid message is skipped, but many in a row count as a failure', async () => {
  const { lines, heard, listener } = byHand((ears) => ears.opened());
  await vi.advanceTimersByTimeAsync(0);
  const say = (text: string) => lines[0]?.ears.received(Buffer.from(text));
  for (const text of ['<html>', told(), 'null']) say(text);
  expect([heard.length, listener.status.connected]).toEqual([1, true]);
  for (let i = 0; i < 50; i++) say(told(Date.now() / 1000));
  expect([heard.length, listener.status.connected]).toEqual([1, false]);
});

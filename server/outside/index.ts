/**
 * Requests to the outside services: only to the hosts that the app names, only to public addresses,
 * with nothing of the client's but what it asks to be sent, and with an end in size and time.
 */
import { lookup as systemLookup } from 'node:dns';
import http, { type IncomingMessage } from 'node:http';
import https from 'node:https';
import type { LookupFunction, Socket } from 'node:net';
import type { Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { TLSSocket } from 'node:tls';
import { createBrotliDecompress, createGunzip, createInflate } from 'node:zlib';
import { relayable } from '../../src/foundation/network/hosts';
import { type Yielder, createYielder } from '../database/yielder';
import { isPublicIpAddress } from './addresses';
import { ResponseBuffer } from './response-buffer';
import type { FetchSource, SourceResponse, SourceRequest } from './source';

const LIMIT_MS = 20_000;
const LIMIT_BYTES = 16 * 1024 * 1024;
const ERRAND_MS = 60_000;
const ERRAND_BYTES = 64 * 1024 * 1024;
const REDIRECTS = 3;

/** Some services refuse a client without a name. */
const AGENT_NAME = 'Mozilla/5.0 (compatible; Jovimar)';

const DECODERS: Readonly<Record<string, () => Transform>> = {
  gzip: createGunzip,
  deflate: createInflate,
  br: createBrotliDecompress,
};

interface Hop extends SourceResponse {
  location: string | undefined;
}

type Send = (request: SourceRequest, signal: AbortSignal) => Promise<Hop>;

/** The address that was judged is the one that is connected to: no second look-up in between. */
export function createPublicLookup(lookup: typeof systemLookup, allowed = isPublicIpAddress): LookupFunction {
  return (host, options, done) => {
    lookup(host, { ...options, all: true }, (error, found) => {
      if (error) return done(error, '');
      const open = found.filter(({ address }) => allowed(address));
      const [first] = open;
      if (!first) return done(new Error(`${host} has no public address`), '');
      if (options.all) done(null, open);
      else done(null, first.address, first.family);
    });
  };
}

async function bodyOf(
  answer: IncomingMessage,
  signal: AbortSignal,
  { limitBytes = LIMIT_BYTES, onChunk: onPart }: SourceRequest,
  letOthersIn: Yielder,
): Promise<Buffer> {
  const decoder = DECODERS[answer.headers['content-encoding'] ?? ''];
  const room = new ResponseBuffer(limitBytes);
  const collect = async (parts: AsyncIterable<Buffer>) => {
    for await (const part of parts) {
      onPart?.(part.length);
      room.add(part);
      if (room.isLong) await letOthersIn();
    }
  };
  try {
    if (decoder) await pipeline(answer, decoder(), collect, { signal });
    else await pipeline(answer, collect, { signal });
  } catch (error) {
    room.release();
    throw error;
  }
  return room.toBuffer();
}

/** In seconds, or as a date. */
function retryAfter(said: string | undefined): Pick<SourceResponse, 'retryAfterMs'> {
  const ms = Number(said) * 1000 || Date.parse(said ?? '') - Date.now();
  return ms > 0 ? { retryAfterMs: ms } : {};
}

function onceConnected(socket: Socket, tell: () => void): void {
  // One that was kept from the question before is.
  if (socket.connecting) socket.once(socket instanceof TLSSocket ? 'secureConnect' : 'connect', tell);
  else tell();
}

export function createRequestSender(options: https.RequestOptions, open: typeof https.request = https.request): Send {
  return (asked, signal) =>
    new Promise((resolve, reject) => {
      const { method, url, headers, body, onConnected: onReached, onResponseStart: onBegun } = asked;
      const letOthersIn = createYielder();
      const fail = (error: unknown): void => reject(signal.aborted ? signal.reason : error);
      const request = open(
        url,
        {
          ...options,
          method,
          signal,
          headers: { ...headers, 'User-Agent': AGENT_NAME, 'Accept-Encoding': 'gzip, deflate, br' },
        },
        (answer) => {
          onBegun?.();
          const breakOff = (cause: unknown): void => fail(new Error('The answer broke off', { cause }));
          request.off('error', fail).on('error', breakOff);
          bodyOf(answer, signal, asked, letOthersIn).then(
            (text) =>
              resolve({
                status: answer.statusCode ?? 502,
                type: answer.headers['content-type'] ?? 'application/octet-stream',
                body: text,
                ...retryAfter(answer.headers['retry-after']),
                location: answer.headers.location,
              }),
            breakOff,
          );
        },
      );
      if (onReached) request.once('socket', (socket) => onceConnected(socket, onReached));
      request.on('error', fail);
      request.end(body);
    });
}

/** Whether the app may ask this address: one of its own hosts, spelled exactly so. */
export function isListedUrl(address: string): boolean {
  if (!relayable(address)) return false;
  const url = URL.canParse(address) ? new URL(address) : null;
  return url !== null && url.username === '' && url.password === '' && url.port === '' && relayable(url.href);
}

/** A source may send us on, but only to another listed host. */
export function followRedirects(send: Send, limitMs = LIMIT_MS, allowed = isListedUrl): FetchSource {
  return async (request) => {
    const late = AbortSignal.timeout(limitMs);
    const signal = request.signal ? AbortSignal.any([late, request.signal]) : late;
    let { url } = request;
    for (let hop = 0; hop <= REDIRECTS; hop++) {
      if (!allowed(url)) throw new Error('The source leads to a host that is not listed');
      const { location, ...answer } = await send({ ...request, url }, signal);
      if (!location || answer.status < 300 || answer.status > 399) return answer;
      if (request.method !== 'GET') throw new Error('The source moved');
      url = new URL(location, url).href;
    }
    throw new Error('The source leads in circles');
  };
}

/** Every connection to the outside looks its host up through this. */
export const lookupPublicAddress = createPublicLookup(systemLookup);

const send = createRequestSender({
  agent: new https.Agent({ keepAlive: true, maxSockets: 16 }),
  lookup: lookupPublicAddress,
});
const sendPlain = createRequestSender({ lookup: lookupPublicAddress }, http.request);

export const fetchListedHost = followRedirects(send);

/**
 * For addresses that stand in the server's own code and never come from a client. They need no list, and may lead
 * on only within their own site. Nobody waits for these answers, so a large file has its time.
 */
export const fetchTrustedAddress: FetchSource = (request) => {
  const { origin, protocol } = new URL(request.url);
  const sameSite = (address: string) => address.startsWith(`${origin}/`);
  return followRedirects(
    protocol === 'http:' ? sendPlain : send,
    ERRAND_MS,
    sameSite,
  )({ ...request, limitBytes: ERRAND_BYTES });
};

/**
 * Sends requests to data sources: only to known hosts with public addresses, with limits for time and size. Nothing
 * about the client is sent, except for the headers that it asks to forward.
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

/** Some services refuse requests without a User-Agent. */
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

/**
 * Returns a DNS lookup that only finds public addresses. The connection uses exactly the address that was checked, so a
 * second lookup can't return another one.
 */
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

/** Reads a Retry-After header, which contains seconds or a date. */
function retryAfter(said: string | undefined): Pick<SourceResponse, 'retryAfterMs'> {
  const ms = Number(said) * 1000 || Date.parse(said ?? '') - Date.now();
  return ms > 0 ? { retryAfterMs: ms } : {};
}

function onceConnected(socket: Socket, tell: () => void): void {
  // A connection that is reused from an earlier request is already open.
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

/** Whether the URL belongs to one of the hosts that the app uses. A user name, password or port isn't allowed. */
export function isListedUrl(address: string): boolean {
  if (!relayable(address)) return false;
  const url = URL.canParse(address) ? new URL(address) : null;
  return url !== null && url.username === '' && url.password === '' && url.port === '' && relayable(url.href);
}

/** Returns a function that follows redirects, but only to allowed URLs. */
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

/** The DNS lookup for all connections to the internet. */
export const lookupPublicAddress = createPublicLookup(systemLookup);

const send = createRequestSender({
  agent: new https.Agent({ keepAlive: true, maxSockets: 16 }),
  lookup: lookupPublicAddress,
});
const sendPlain = createRequestSender({ lookup: lookupPublicAddress }, http.request);

/** Fetches a URL of one of the hosts that the app uses. */
export const fetchListedHost = followRedirects(send);

/**
 * Fetches a URL that is part of the server's own code and never comes from a client. Any host is allowed, but redirects
 * must stay within the same site.
 * The limits for time and size are higher, because no client waits for these responses.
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

/**
 * Sends requests to data sources, with limits for time and size. Only public addresses are contacted, and a URL that
 * comes from a client must belong to a known data source. Nothing about the client is sent, except for the headers that
 * it asks to forward.
 */
import { lookup as systemLookup } from 'node:dns';
import http, { type IncomingMessage } from 'node:http';
import https from 'node:https';
import type { LookupFunction, Socket } from 'node:net';
import type { Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { TLSSocket } from 'node:tls';
import { createBrotliDecompress, createGunzip, createInflate } from 'node:zlib';
import { canRequestThroughRelay } from '../../src/foundation/network/hosts';
import { type EventLoopYielder, createEventLoopYielder } from '../database/event-loop-yielder';
import { isPublicIpAddress } from './public-ip-addresses';
import { ResponseBuffer } from './response-buffer';
import type { DataSourceFetcher, DataSourceResponse, DataSourceRequest } from './source';

const TIMEOUT_MS = 20_000;
const MAX_RESPONSE_BYTES = 16 * 1024 * 1024;
const TRUSTED_TIMEOUT_MS = 60_000;
const MAX_TRUSTED_RESPONSE_BYTES = 64 * 1024 * 1024;
const MAX_REDIRECTS = 3;

/** Some services refuse requests without a User-Agent. */
const USER_AGENT = 'Mozilla/5.0 (compatible; Jovimar)';

const DECODERS: Readonly<Record<string, () => Transform>> = {
  gzip: createGunzip,
  deflate: createInflate,
  br: createBrotliDecompress,
};

interface HopResponse extends DataSourceResponse {
  location: string | undefined;
}

type SendRequest = (request: DataSourceRequest, signal: AbortSignal) => Promise<HopResponse>;

/**
 * Returns a DNS lookup that only finds public addresses. The connection uses exactly the address that was checked, so a
 * second lookup can't return another one.
 */
export function createPublicDnsLookup(lookup: typeof systemLookup, isAllowed = isPublicIpAddress): LookupFunction {
  return (host, options, done) => {
    lookup(host, { ...options, all: true }, (error, found) => {
      if (error) return done(error, '');
      const publicAddresses = found.filter(({ address }) => isAllowed(address));
      const [first] = publicAddresses;
      if (!first) return done(new Error(`${host} has no public address`), '');
      if (options.all) done(null, publicAddresses);
      else done(null, first.address, first.family);
    });
  };
}

async function readBody(
  response: IncomingMessage,
  signal: AbortSignal,
  { limitBytes = MAX_RESPONSE_BYTES, onChunk }: DataSourceRequest,
  yieldToOthers: EventLoopYielder,
): Promise<Buffer> {
  const decoder = DECODERS[response.headers['content-encoding'] ?? ''];
  const buffer = new ResponseBuffer(limitBytes);
  const collect = async (chunks: AsyncIterable<Buffer>) => {
    for await (const chunk of chunks) {
      onChunk?.(chunk.length);
      buffer.add(chunk);
      if (buffer.isLarge) await yieldToOthers();
    }
  };
  try {
    if (decoder) await pipeline(response, decoder(), collect, { signal });
    else await pipeline(response, collect, { signal });
  } catch (error) {
    buffer.release();
    throw error;
  }
  return buffer.toBuffer();
}

/** Reads a Retry-After header, which contains seconds or a date. */
function parseRetryAfter(header: string | undefined): Pick<DataSourceResponse, 'retryAfterMs'> {
  const ms = Number(header) * 1000 || Date.parse(header ?? '') - Date.now();
  return ms > 0 ? { retryAfterMs: ms } : {};
}

function callWhenConnected(socket: Socket, callback: () => void): void {
  // A connection that is reused from an earlier request is already open.
  if (socket.connecting) socket.once(socket instanceof TLSSocket ? 'secureConnect' : 'connect', callback);
  else callback();
}

export function createHttpRequestSender(
  options: https.RequestOptions,
  openRequest: typeof https.request = https.request,
): SendRequest {
  return (sourceRequest, signal) =>
    new Promise((resolve, reject) => {
      const { method, url, headers, body, onConnected, onResponseStart } = sourceRequest;
      const yieldToOthers = createEventLoopYielder();
      const fail = (error: unknown): void => reject(signal.aborted ? signal.reason : error);
      const request = openRequest(
        url,
        {
          ...options,
          method,
          signal,
          headers: { ...headers, 'User-Agent': USER_AGENT, 'Accept-Encoding': 'gzip, deflate, br' },
        },
        (response) => {
          onResponseStart?.();
          const failMidway = (cause: unknown): void => fail(new Error('The answer broke off', { cause }));
          request.off('error', fail).on('error', failMidway);
          readBody(response, signal, sourceRequest, yieldToOthers).then(
            (text) =>
              resolve({
                status: response.statusCode ?? 502,
                type: response.headers['content-type'] ?? 'application/octet-stream',
                body: text,
                ...parseRetryAfter(response.headers['retry-after']),
                location: response.headers.location,
              }),
            failMidway,
          );
        },
      );
      if (onConnected) request.once('socket', (socket) => callWhenConnected(socket, onConnected));
      request.on('error', fail);
      request.end(body);
    });
}

/**
 * Whether the URL belongs to one of the data sources that the app uses. A user name, password or port isn't allowed.
 */
export function isKnownDataSourceUrl(address: string): boolean {
  if (!canRequestThroughRelay(address)) return false;
  const url = URL.canParse(address) ? new URL(address) : null;
  return (
    url !== null && url.username === '' && url.password === '' && url.port === '' && canRequestThroughRelay(url.href)
  );
}

/**
 * Returns a function that fetches a URL if it is allowed. Redirects are followed only for GET requests, and only to
 * allowed URLs.
 */
export function createRedirectFollowingFetcher(
  send: SendRequest,
  timeoutMs = TIMEOUT_MS,
  isAllowed = isKnownDataSourceUrl,
): DataSourceFetcher {
  return async (request) => {
    const timeout = AbortSignal.timeout(timeoutMs);
    const signal = request.signal ? AbortSignal.any([timeout, request.signal]) : timeout;
    let { url } = request;
    for (let hop = 0; hop <= MAX_REDIRECTS; hop++) {
      if (!isAllowed(url)) throw new Error('The source leads to a host that is not listed');
      const { location, ...response } = await send({ ...request, url }, signal);
      if (!location || response.status < 300 || response.status > 399) return response;
      if (request.method !== 'GET') throw new Error('The source moved');
      url = new URL(location, url).href;
    }
    throw new Error('The source leads in circles');
  };
}

/** The DNS lookup for data sources. It keeps requests away from this machine and its local network. */
export const lookupPublicAddress = createPublicDnsLookup(systemLookup);

const sendHttps = createHttpRequestSender({
  agent: new https.Agent({ keepAlive: true, maxSockets: 16 }),
  lookup: lookupPublicAddress,
});
const sendHttp = createHttpRequestSender({ lookup: lookupPublicAddress }, http.request);

/** Fetches a URL of a known data source. Rejects any other URL, also when a data source redirects to it. */
export const fetchKnownDataSource = createRedirectFollowingFetcher(sendHttps);

/**
 * Fetches a URL whose host is part of the server's own code and never comes from a client. Any host is allowed, but
 * redirects must stay on the same host.
 * The limits for time and size are higher than for other requests, because most of these responses are loaded in the
 * background.
 */
export const fetchTrustedUrl: DataSourceFetcher = (request) => {
  const { origin, protocol } = new URL(request.url);
  const sameSite = (address: string) => address.startsWith(`${origin}/`);
  return createRedirectFollowingFetcher(
    protocol === 'http:' ? sendHttp : sendHttps,
    TRUSTED_TIMEOUT_MS,
    sameSite,
  )({ ...request, limitBytes: MAX_TRUSTED_RESPONSE_BYTES });
};

/**
 * A connection of a client or of a proxy. It processes one request after the other and measures the memory that they
 * use.
 */
import { type IncomingMessage, maxHeaderSize, type RequestListener, type ServerResponse } from 'node:http';
import type { Socket } from 'node:net';
import { LARGE_BODY_BYTES } from './large-bodies';
import type { ChunkCoalescingRequest } from './chunk-coalescing-request';

/**
 * The estimated memory, in bytes, for the parts of a streamed response that are sent next. Compressed responses, such
 * as an account's copy of the diary, need more.
 */
const [NEXT_CHUNKS_BYTES, NEXT_COMPRESSED_CHUNKS_BYTES] = [128 * 1024, 768 * 1024];
/**
 * The connection is closed when this many requests wait on it. No browser or proxy sends several requests on a
 * connection without waiting for the responses.
 */
const MAX_PIPELINED_REQUESTS = 4;

interface Exchange {
  request: ChunkCoalescingRequest;
  response: ServerResponse;
}

/**
 * The size of a complete response body that is held in memory. Connections that send the same `Buffer` share one
 * object, so that the memory is counted only once.
 */
export interface BufferedResponse {
  bytes: number;
}

/**
 * A socket with Node's undocumented property `parser`. It is used to ignore requests that a closed connection has
 * already received. If the property is missing, such requests may still be processed.
 */
type SocketWithParser = Socket & { parser?: { onIncoming: () => number } | null };

export class ClientConnection {
  /** The memory that the connection used at the last measurement, in bytes. */
  heldBytes = 0;
  /**
   * The memory that the connection will use once its request has arrived completely, in bytes. It is computed from the
   * Content-Length, so an upload that has just begun counts as much as one that is almost complete.
   */
  expectedBytes = 0;
  private current: Exchange | undefined;
  private readonly queue: Exchange[] = [];
  /** How many bytes this connection had received when its previous request ended. */
  private previousBytes = 0;
  /**
   * The size of the current response's body if the complete body is in memory, even while it waits to be compressed.
   * Undefined before the body is complete, and for a streamed response.
   */
  bufferedResponse: BufferedResponse | undefined;

  /** `minBytes` is the memory, in bytes, that is counted for the connection even without a request. */
  constructor(
    readonly socket: Socket,
    private readonly listener: RequestListener,
    private readonly minBytes: number,
  ) {}

  /**
   * The request that is being processed, or undefined if there is none. On a proxy's connection, this request tells for
   * which client the connection is currently used.
   */
  get currentRequest(): IncomingMessage | undefined {
    return this.current?.request;
  }

  get hasHadRequest(): boolean {
    return this.current !== undefined || this.previousBytes > 0;
  }

  /**
   * Measures and returns the memory that the connection uses, in bytes: for received data, for a body that is still to
   * come (up to 256 KB), and for a response that hasn't been sent completely. Also updates `heldBytes` and
   * `expectedBytes`. `waitingForResponse` is the number of connections that share the same response body.
   */
  measureMemory(waitingForResponse = 1): number {
    const receivedBytes = this.socket.bytesRead - this.previousBytes;
    this.expectedBytes = this.heldBytes = this.minBytes + Math.min(receivedBytes, maxHeaderSize);
    if (!this.current) return this.heldBytes;
    const { request, response } = this.current;
    // After an error or a complete response, the rest of the body is ignored.
    const isBodyKept = response.statusCode < 400 && !response.writableFinished;
    const announcedBytes = Number(request.headers['content-length'] ?? 0);
    // The announced length counts already, because on a fast network thousands of bodies arrive before the next
    // measurement.
    if (isBodyKept)
      this.heldBytes = this.minBytes + Math.max(receivedBytes, Math.min(announcedBytes, LARGE_BODY_BYTES));
    const unsentBytes = response.headersSent
      ? response.writableLength
      : (this.bufferedResponse?.bytes ?? 0) / waitingForResponse;
    const isCompressing = response.hasHeader('content-encoding') && !response.hasHeader('content-length');
    this.heldBytes +=
      unsentBytes +
      (unsentBytes > 0 && !response.writableEnded
        ? isCompressing
          ? NEXT_COMPRESSED_CHUNKS_BYTES
          : NEXT_CHUNKS_BYTES
        : 0);
    this.expectedBytes = Math.max(this.heldBytes, isBodyKept ? announcedBytes : 0);
    return this.heldBytes;
  }

  /**
   * Processes the request, or queues it until the previous response is finished. If several were processed at once,
   * only the first would notice that the connection has closed, and the others would keep their files open.
   */
  handle(exchange: Exchange): void {
    if (!this.current || this.current.response.closed) this.start(exchange);
    else if (this.queue.push(exchange) === MAX_PIPELINED_REQUESTS) this.abort();
  }

  abort(): void {
    // The parser's handler is replaced by an empty one. Otherwise the parser would still start further requests from
    // the data that was already received.
    const { parser } = this.socket as SocketWithParser;
    if (parser) parser.onIncoming = () => 0;
    this.socket.destroy();
  }

  private start(exchange: Exchange): void {
    const { request, response } = exchange;
    this.current = exchange;
    this.bufferedResponse = undefined;
    const end = (): void => {
      this.previousBytes = this.socket.bytesRead;
      // When the client has closed the connection, the next request must not start, because nothing would report its
      // end.
      if (this.current !== exchange || !this.socket.writable) return;
      this.current = undefined;
      const next = this.queue.shift();
      if (next) this.start(next);
    };
    // The rest of a refused body can still arrive after the response.
    response.once('close', () => (request.complete ? end() : request.once('close', end)));
    if (request.headers.expect === undefined) this.listener(request, response);
    else this.answerWithoutContinue(exchange);
  }

  /**
   * Processes a request with an "Expect" header, normally "Expect: 100-continue", but never sends "100 Continue": some
   * proxies, such as Caddy 2.6, crash when it arrives after their client has disconnected. Clients send the body anyway
   * after a moment.
   * The request isn't processed before its body begins, because a proxy could otherwise reuse the connection, and the
   * next request would be read as the body.
   */
  private answerWithoutContinue({ request, response }: Exchange): void {
    // Without this header, Node closes the connection after the response. The response is then lost if more of the body
    // arrives.
    if (response.shouldKeepAlive) response.setHeader('Connection', 'keep-alive');
    request.onceBodyStarted(() => this.listener(request, response));
  }
}

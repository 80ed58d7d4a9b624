/** One connection of a guest or of a proxy: it answers question after question, and knows how much the server holds for it. */
import { type IncomingMessage, maxHeaderSize, type RequestListener, type ServerResponse } from 'node:http';
import type { Socket } from 'node:net';
import { LARGE_BODY_BYTES } from './large-bodies';
import type { CoalescingRequest } from './coalescing-request';

/** Of an answer that is written in parts, what the next ones are made of: more while they are packed on the way, as a cloud copy's. */
const [NEXT_PARTS, PACKED_PARTS] = [128 * 1024, 768 * 1024];
/** No browser or proxy asks again on a connection before it was answered there. */
const MOST_WAITING = 4;

interface Question {
  request: CoalescingRequest;
  response: ServerResponse;
}

/** An answer in one piece. Many may get the very same, which lies in memory once. */
export interface BufferedResponse {
  bytes: number;
}

/** Node's manual doesn't name it, so it may be gone one day. The last packet of a connection that is cut then costs more. */
type Parsed = Socket & { parser?: { onIncoming: () => number } | null };

export class ClientConnection {
  /** What the server held for it when that was last asked. */
  weight = 0;
  /** What it comes to, as its head says: an upload that has just begun is no more modest than one that is nearly done. */
  claim = 0;
  private now: Question | undefined;
  private readonly waiting: Question[] = [];
  /** What had come on it before. */
  private past = 0;
  /** What is answered, until it begins to go: it may still have to be packed. */
  ready: BufferedResponse | undefined;

  /** `least`: what it weighs with nothing on it. */
  constructor(
    readonly socket: Socket,
    private readonly answer: RequestListener,
    private readonly least: number,
  ) {}

  /** Who asks on it. Between two questions nobody does, and a proxy's connection is its own. */
  get currentRequest(): IncomingMessage | undefined {
    return this.now?.request;
  }

  get hasHadRequest(): boolean {
    return this.now !== undefined || this.past > 0;
  }

  /**
   * Whatever its state: a head or a body still arrives, a question waits for its turn, or nobody reads the answer.
   * `sharers`: how many wait for the very same answer.
   */
  measureMemory(sharers = 1): number {
    const came = this.socket.bytesRead - this.past;
    this.claim = this.weight = this.least + Math.min(came, maxHeaderSize);
    if (!this.now) return this.weight;
    const { request, response } = this.now;
    // What still comes after a refusal or an answer is thrown away.
    const isKept = response.statusCode < 400 && !response.writableFinished;
    const announced = Number(request.headers['content-length'] ?? 0);
    // A fast line brings thousands of usual bodies in no time.
    if (isKept) this.weight = this.least + Math.max(came, Math.min(announced, LARGE_BODY_BYTES));
    const unread = response.headersSent ? response.writableLength : (this.ready?.bytes ?? 0) / sharers;
    const isPacking = response.hasHeader('content-encoding') && !response.hasHeader('content-length');
    this.weight += unread + (unread > 0 && !response.writableEnded ? (isPacking ? PACKED_PARTS : NEXT_PARTS) : 0);
    this.claim = Math.max(this.weight, isKept ? announced : 0);
    return this.weight;
  }

  /**
   * One after the other: of several answers on a connection only the first hears that it has closed, and the others would
   * keep their files open for good.
   */
  ask(question: Question): void {
    if (!this.now || this.now.response.closed) this.begin(question);
    else if (this.waiting.push(question) === MOST_WAITING) this.cut();
  }

  cut(): void {
    // One packet may hold a thousand more questions.
    const { parser } = this.socket as Parsed;
    if (parser) parser.onIncoming = () => 0;
    this.socket.destroy();
  }

  private begin(question: Question): void {
    const { request, response } = question;
    this.now = question;
    this.ready = undefined;
    const end = (): void => {
      this.past = this.socket.bytesRead;
      // After its last answer a connection closes, and nobody would hear of that.
      if (this.now !== question || !this.socket.writable) return;
      this.now = undefined;
      const next = this.waiting.shift();
      if (next) this.begin(next);
    };
    // Of a body that was refused the rest may come after the answer.
    response.once('close', () => (request.complete ? end() : request.once('close', end)));
    if (request.headers.expect === undefined) this.answer(request, response);
    else this.answerWithoutWord(question);
  }

  /**
   * "100 Continue" is never said. Who waits for it sends his body after a moment without it, too, and a proxy that hears it when its guest
   * has hung up may end for everybody, as Caddy 2.6 does. Nor is he answered before the body: a proxy would then keep that back and hand
   * the connection to somebody else, whose question would be read as the body.
   */
  private answerWithoutWord({ request, response }: Question): void {
    // Else Node closes it after the answer, which is lost where some of the body still comes.
    if (response.shouldKeepAlive) response.setHeader('Connection', 'keep-alive');
    request.onceBodyStarted(() => this.answer(request, response));
  }
}

/** Simulates the page's `fetch`, including event streams from the server. Responses take simulated time. */
import type { Page } from './page';

export interface PageRequest {
  url: string;
  method: string;
  headers: Readonly<Record<string, string>>;
  body: string;
}

/** Sends an event to the page. Returns false once the page is closed or has ended the request. */
export type EventReceiver = (text: string) => boolean;

export interface PageResponse {
  status: number;
  text: string;
  /** An additional delay of the response, in milliseconds. */
  late?: number;
  /** Only set for an event stream. It is called once, with a function that sends events to the page. */
  events?: (hear: EventReceiver) => void;
}

/** Answers a request of a device. The promise is rejected if there is no connection. */
export type Network = (request: PageRequest) => Promise<PageResponse>;

const PING = ': ping\n\n';
const PING_MS = 25_000;

export class PageNetwork {
  constructor(
    private readonly page: Page,
    private readonly network: Network,
  ) {}

  readonly fetch = async (url: unknown, init: RequestInit = {}): Promise<object> => {
    const { clock, chance, isOnline } = this.page;
    const { method = 'GET', headers, body, signal } = init;
    await new Promise<void>((done) => void clock.setTimer(this.page, done, 20 + 200 * chance()));
    if (!isOnline()) throw new TypeError('Failed to fetch');
    const request = {
      url: String(url),
      method,
      headers: Object.fromEntries(new Headers(headers)),
      body: String(body ?? ''),
    };
    const { status, text, events, late = 0 } = await clock.waitForRealWork(this.network(request));
    if (late > 0) await this.waitForResponse(late, signal);
    return {
      status,
      ok: status < 400,
      headers: new Headers(),
      body: events && this.createEventStream(events, signal),
      text: () => Promise.resolve(text),
      json: () => Promise.resolve(JSON.parse(text)),
    };
  };

  private waitForResponse(late: number, signal?: AbortSignal | null): Promise<void> {
    return new Promise((done, fail) => {
      this.page.clock.setTimer(this.page, done, late);
      signal?.addEventListener('abort', () => fail(signal.reason));
    });
  }

  private createEventStream(
    events: NonNullable<PageResponse['events']>,
    signal?: AbortSignal | null,
  ): ReadableStream<Uint8Array> {
    const { page } = this;
    return new ReadableStream({
      start(controller) {
        // A suspended page receives the event when it is shown again.
        const sendEvent: EventReceiver = (text) => {
          const arrive = () =>
            !signal?.aborted && page.isOnline() && controller.enqueue(new TextEncoder().encode(text));
          page.clock.setTimer(page, arrive);
          return !page.ended && !signal?.aborted;
        };
        signal?.addEventListener('abort', () => controller.error(signal.reason));
        events(sendEvent);
        page.clock.setTimer(page, () => sendEvent(PING), PING_MS, true);
      },
    });
  }
}

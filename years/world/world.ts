/** All servers that a simulated device can reach: the app's own server and the data sources. */
import { createSimulatedMarket } from '../../server/simulated/index';
import type { FetchSource } from '../../server/outside/source';
import type { Network, Request } from '../device/line';
import { SERVER } from '../device/page';
import type { Clock } from '../life/clock';
import type { Accounts } from './accounts';
import { marketAnswer, MINUTES_KNOWN } from './own-server';

/** Default instruments of a new diary. Their charts would take most of the simulation's time. */
const WATCHED = /\/chart\/(?:%5E|DX-Y|USDT-)/;
/** The simulated bank of Azerbaijan never responds, so the relay returns a timeout. */
const SILENT = 'cbar.az';
const GIVEN_UP = { status: 504, text: '{"error":"Timeout","code":"timeout"}', late: 15_000 };
const UNKNOWN = { status: 404, text: '{"error":"Not found","code":"not_found"}' };

export class World {
  private readonly sources: FetchSource;

  constructor(
    private readonly clock: Clock,
    private readonly beginning: number,
    /** Null in a scenario without an account. */
    private readonly accounts: Accounts | null,
  ) {
    this.sources = createSimulatedMarket(() => clock.now);
  }

  readonly network: Network = async (request) => {
    const { clock, beginning } = this;
    const { now } = clock;
    const address = new URL(request.url);
    const relayed = address.pathname === '/v1/relay' && address.searchParams.get('u');
    if (address.origin === SERVER && !relayed)
      return marketAnswer(address, { now, beginning }) ?? this.accounts?.answer(request) ?? UNKNOWN;
    const url = relayed || request.url;
    if (WATCHED.test(url)) return UNKNOWN;
    if (url.includes(SILENT)) return GIVEN_UP;
    const headers = relayed ? relayedHeaders(request) : request.headers;
    const known = { ...request, url: shortened(url, now, beginning), headers };
    const { status, body } = await this.sources(known as Parameters<FetchSource>[0]);
    return { status, text: body.toString() };
  };
}

/** Cuts off the older part of Yahoo's history, because years of hourly candles would take too long. */
function shortened(url: string, now: number, beginning: number): string {
  const since = url.includes('interval=1m') ? now - MINUTES_KNOWN : beginning;
  return url.replace(/(?<=period1=)\d+/, (from) => String(Math.max(Number(from), Math.floor(since / 1000))));
}

function relayedHeaders({ headers }: Request): Record<string, string> {
  return JSON.parse(headers['x-relay-headers'] ?? '{}') as Record<string, string>;
}

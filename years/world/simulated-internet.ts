/** All servers that a simulated device can reach: the app's own server and the data sources. */
import { createSimulatedMarket } from '../../server/simulated/index';
import type { DataSourceFetcher } from '../../server/data-sources/source';
import type { Network, PageRequest } from '../device/page-network';
import { SERVER_ORIGIN } from '../device/page';
import type { SimulatedClock } from '../life/simulated-clock';
import type { AccountServer } from './account-server';
import { respondToMarketRequest, MINUTE_CANDLES_MS } from './market-server';

/**
 * Matches chart requests for the instruments that a new diary shows by default. They aren't answered with data, because
 * computing these charts would take most of the simulation's time.
 */
const WATCHED_INSTRUMENTS = /\/chart\/(?:%5E|DX-Y|USDT-)/;
/** The simulated bank of Azerbaijan never responds, so the relay returns a timeout. */
const UNREACHABLE_BANK = 'cbar.az';
const TIMEOUT_RESPONSE = { status: 504, text: '{"error":"Timeout","code":"timeout"}', late: 15_000 };
const NOT_FOUND = { status: 404, text: '{"error":"Not found","code":"not_found"}' };

export class SimulatedInternet {
  private readonly sources: DataSourceFetcher;

  constructor(
    private readonly clock: SimulatedClock,
    private readonly beginning: number,
    /** Null in a scenario without an account. */
    private readonly accounts: AccountServer | null,
  ) {
    this.sources = createSimulatedMarket(() => clock.now);
  }

  readonly network: Network = async (request) => {
    const { clock, beginning } = this;
    const { now } = clock;
    const address = new URL(request.url);
    const relayed = address.pathname === '/v1/relay' && address.searchParams.get('u');
    if (address.origin === SERVER_ORIGIN && !relayed)
      return respondToMarketRequest(address, { now, beginning }) ?? this.accounts?.respond(request) ?? NOT_FOUND;
    const url = relayed || request.url;
    if (WATCHED_INSTRUMENTS.test(url)) return NOT_FOUND;
    if (url.includes(UNREACHABLE_BANK)) return TIMEOUT_RESPONSE;
    const headers = relayed ? getRelayedHeaders(request) : request.headers;
    const known = { ...request, url: limitHistory(url, now, beginning), headers };
    const { status, body } = await this.sources(known as Parameters<DataSourceFetcher>[0]);
    return { status, text: body.toString() };
  };
}

/**
 * Returns the request's address with a later start if it asks Yahoo for a long price history, because years of hourly
 * candles would take too long to compute.
 */
function limitHistory(url: string, now: number, beginning: number): string {
  const since = url.includes('interval=1m') ? now - MINUTE_CANDLES_MS : beginning;
  return url.replace(/(?<=period1=)\d+/, (from) => String(Math.max(Number(from), Math.floor(since / 1000))));
}

function getRelayedHeaders({ headers }: PageRequest): Record<string, string> {
  return JSON.parse(headers['x-relay-headers'] ?? '{}') as Record<string, string>;
}

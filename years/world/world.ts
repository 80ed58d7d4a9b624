/** Everything outside the device that answers it: the app's own server and the sources of the market. */
import { simulatedMarket } from '../../server/simulated/index';
import type { Source } from '../../server/outside/source';
import type { Network, Request } from '../device/line';
import { SERVER } from '../device/page';
import type { Clock } from '../life/clock';
import type { Accounts } from './accounts';
import { marketAnswer } from './own-server';

/** Instruments that a new diary watches and no life holds: their charts would take longer than all else. */
const WATCHED = /\/chart\/(?:%5E|DX-Y|USDT-)/;
const UNKNOWN = { status: 404, text: '{"error":"Not found","code":"not_found"}' };

export class World {
  private readonly sources: Source;

  constructor(
    private readonly clock: Clock,
    private readonly beginning: number,
    /** Where one is needed. */
    private readonly accounts: Accounts | null,
  ) {
    this.sources = simulatedMarket(() => clock.now);
  }

  readonly network: Network = async (asked) => {
    const { clock, beginning } = this;
    const { now } = clock;
    const address = new URL(asked.url);
    const relayed = address.pathname === '/v1/relay' && address.searchParams.get('u');
    if (address.origin === SERVER && !relayed)
      return marketAnswer(address, { now, beginning }) ?? this.accounts?.answer(asked) ?? UNKNOWN;
    if (WATCHED.test(relayed || asked.url)) return UNKNOWN;
    const headers = relayed ? relayedHeaders(asked) : asked.headers;
    const { status, body } = await this.sources({
      ...asked,
      url: relayed || asked.url,
      headers,
    } as Parameters<Source>[0]);
    return { status, text: body.toString() };
  };
}

function relayedHeaders({ headers }: Request): Record<string, string> {
  return JSON.parse(headers['x-relay-headers'] ?? '{}') as Record<string, string>;
}

/** Sources that fail for a while, each in its own way, and heal. */
import type { Chance } from '../life/chance';
import type { Network } from '../device/line';

const HOUR = 3_600_000;

/** By a part of the addresses that it spoils. */
const SOURCES = {
  server: 'jovimar.test',
  exchangers: '/v1/fx/',
  averages: '/v1/avg/',
  tradingview: 'tradingview.com',
  yahoo: 'finance.yahoo.com',
  bank: 'cbr',
  binance: 'binance.com',
} as const;

/** Silent: no answer comes. Refuses: it says that it can't. Halves: a part of the candles is missing. */
const WAYS = ['silent', 'refuses', 'halves'] as const;

export interface Trouble {
  from: number;
  to: number;
  source: keyof typeof SOURCES;
  way: (typeof WAYS)[number];
}

export function madeTrouble(chance: Chance, at: number): Trouble {
  const length = chance.is(0.5) ? chance.between(0.2, 5) * HOUR : chance.between(5, 100) * HOUR;
  return {
    from: at,
    to: at + length,
    source: chance.of(Object.keys(SOURCES) as Trouble['source'][]),
    way: chance.of(WAYS),
  };
}

function half(text: string): string {
  const answer = JSON.parse(text) as { candles?: unknown[] };
  if (answer.candles) answer.candles.splice(Math.floor(answer.candles.length / 2));
  return JSON.stringify(answer);
}

const EXCHANGERS = 'https://jovimar.test/v1/fx/rate';

function troubleOf(troubles: readonly Trouble[], now: number, address: string): Trouble | undefined {
  return troubles.find(({ from, to, source }) => from <= now && now < to && address.includes(SOURCES[source]));
}

/** A rate is whole or isn't there: only candles come in halves. */
export function tellsRates(troubles: readonly Trouble[], now: number): boolean {
  return (troubleOf(troubles, now, EXCHANGERS)?.way ?? 'halves') === 'halves';
}

/** The same network with its troubles. */
export function troubled(network: Network, troubles: readonly Trouble[], now: () => number): Network {
  return async (asked) => {
    const address = decodeURIComponent(asked.url);
    const trouble = troubleOf(troubles, now(), address);
    if (trouble?.way === 'silent') throw new TypeError('Failed to fetch');
    if (trouble?.way === 'refuses') return { status: 503, text: '{"error":"Unavailable"}' };
    const answer = await network(asked);
    return trouble && answer.text.startsWith('{') ? { ...answer, text: half(answer.text) } : answer;
  };
}

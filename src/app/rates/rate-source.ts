/**
 * Who tells what a dollar costs in a currency: its central bank, or where that tells no past days, the market. Today and
 * the past have one source, or the distance between two would pass for income.
 */
import { isOlderThan } from '../../foundation/time/age';
import { DAY, SECOND } from '../../foundation/time/durations';
import { withTimeout } from '../../foundation/time/waiting';
import { cb, type OfficialRate } from '../../market/rates/cb';

export const MARKET_RATE_SOURCE = 'yahoo';
/** Longer than a day: whoever looks each morning mustn't count by another source now and then. */
const LONG_SILENCE = 1.5 * DAY;
/** With a bank that was silent the last time: the market stands in at once, until it answers again. */
export const SLOW_BANK_TIMEOUT = 5 * SECOND;

export type KnownRateSource = Partial<Pick<OfficialRate, 'src' | 'ts'>>;

export function sourceOf(code: string): string {
  const bank = cb.of(code);
  return cb.P[bank]?.onDate ? bank : MARKET_RATE_SOURCE;
}

function askBank(code: string, known: KnownRateSource | null): Promise<OfficialRate> {
  const asked = cb.today(code);
  return known?.src === MARKET_RATE_SOURCE
    ? withTimeout(asked, SLOW_BANK_TIMEOUT).catch(() => cb.onMarket(code))
    : asked;
}

/** The last rate. Another source's takes its place only after a long silence. */
export async function fetchLatestRate(
  code: string,
  known: KnownRateSource | null,
  source: string = sourceOf(code),
): Promise<OfficialRate> {
  const answer = await (source === MARKET_RATE_SOURCE
    ? cb.onMarket(code).catch(() => cb.today(code))
    : askBank(code, known));
  if (answer.src !== source && known?.src === source && !isOlderThan(known.ts, LONG_SILENCE))
    throw new Error(`${cb.srcName(source)} is silent`);
  return answer;
}

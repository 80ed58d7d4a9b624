/**
 * Who tells what a dollar costs in a currency: its central bank, or where that tells no past days, the market. Today and
 * the past have one source, or the distance between two would pass for income.
 */
import { longAgo } from '../../foundation/time/age';
import { DAY } from '../../foundation/time/durations';
import { cb, type OfficialRate } from '../../market/rates/cb';

const MARKET = 'yahoo';

type Known = Partial<Pick<OfficialRate, 'src' | 'ts'>>;

export function sourceOf(code: string): string {
  const bank = cb.of(code);
  return cb.P[bank]?.onDate ? bank : MARKET;
}

/** The last rate. Another source's takes its place only once it is a day old. */
export async function askSource(code: string, known: Known | null): Promise<OfficialRate> {
  const source = sourceOf(code);
  const answer = await (source === MARKET ? cb.onMarket(code).catch(() => cb.today(code)) : cb.today(code));
  if (answer.src !== source && known?.src === source && !longAgo(known.ts, DAY))
    throw new Error(`${cb.srcName(source)} is silent`);
  return answer;
}

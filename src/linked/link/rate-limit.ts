/** Asking an exchange no faster than it allows. */
import { pause } from '../../foundation/time/waiting';

/** At most `atOnce` jobs run, and none begins once one has failed: asking on after a refusal gets an address banned. */
export async function poolFailFast<Item, Result>(
  items: readonly Item[],
  atOnce: number,
  job: (item: Item) => Promise<Result>,
): Promise<Result[]> {
  const results: Result[] = [];
  const waiting = [...items.entries()];
  const work = async (): Promise<void> => {
    try {
      for (let next = waiting.shift(); next; next = waiting.shift()) results[next[0]] = await job(next[1]);
    } catch (error) {
      waiting.length = 0;
      throw error;
    }
  };
  await Promise.all(Array.from({ length: atOnce }, work));
  return results;
}

/** Answers a wait that lets so many requests through in any span of time. */
export function createRateLimiter(requests: number, spanMs: number): () => Promise<void> {
  const turns: number[] = [];
  return async () => {
    const now = performance.now();
    const turn = turns.length < requests ? now : Math.max(now, (turns.shift() ?? 0) + spanMs);
    turns.push(turn);
    if (turn > now) await pause(turn - now);
  };
}

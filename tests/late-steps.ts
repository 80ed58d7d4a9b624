/**
 * Between the tests and their browser: one step in ten comes late, as from a test that the machine gave no time to. It
 * finds what takes for granted that two steps follow each other quickly.
 */
import { once } from 'node:events';
import { type AddressInfo, connect, createServer } from 'node:net';
import { pipeline, Transform } from 'node:stream';
import { setTimeout as pause } from 'node:timers/promises';

/** Steps that are sent together stay together. */
function lateOnes(): Transform {
  let passed = 0;
  return new Transform({
    async transform(step, _, pass) {
      if (Date.now() - passed > 5 && Math.random() < 0.1) await pause(350 + 900 * Math.random());
      passed = Date.now();
      pass(null, step);
    },
  });
}

/** Answers the address to connect to instead. */
export async function lateSteps(browser: string): Promise<string> {
  const { hostname, port, pathname } = new URL(browser);
  const between = createServer((test) => {
    const target = connect(Number(port), hostname);
    // Whoever ends first ends the other; a test that is over leaves nothing to say.
    pipeline(test, lateOnes(), target, () => {});
    pipeline(target, test, () => {});
  }).listen(0, hostname);
  between.unref();
  await once(between, 'listening');
  return `ws://${hostname}:${(between.address() as AddressInfo).port}${pathname}`;
}

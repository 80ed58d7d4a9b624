/**
 * A proxy between the tests and their browser that delays one command in ten, as on a busy machine. It finds tests that
 * only work if two steps follow each other quickly.
 */
import { once } from 'node:events';
import { type AddressInfo, connect, createServer } from 'node:net';
import { pipeline, Transform } from 'node:stream';
import { setTimeout as pause } from 'node:timers/promises';

/**
 * Returns a stream that delays about one command in ten by up to 1.25 seconds. A command that follows another one
 * within 5 ms isn't delayed, so that commands sent together stay together.
 */
function delaySomeCommands(): Transform {
  let passed = 0;
  return new Transform({
    async transform(step, _, pass) {
      if (Date.now() - passed > 5 && Math.random() < 0.1) await pause(350 + 900 * Math.random());
      passed = Date.now();
      pass(null, step);
    },
  });
}

/**
 * Starts a proxy for the browser at the address `browser`. Returns the proxy's address, to which the tests connect
 * instead.
 */
export async function startSlowProxy(browser: string): Promise<string> {
  const { hostname, port, pathname } = new URL(browser);
  const between = createServer((test) => {
    const target = connect(Number(port), hostname);
    // `pipeline` closes both connections when one of them closes. The empty callbacks ignore errors, which don't matter
    // after a test.
    pipeline(test, delaySomeCommands(), target, () => {});
    pipeline(target, test, () => {});
  }).listen(0, hostname);
  between.unref();
  await once(between, 'listening');
  return `ws://${hostname}:${(between.address() as AddressInfo).port}${pathname}`;
}

/**
 * A hundred ordinary users and an attacker reach the server through one reverse proxy, which keeps its connections
 * open. The attacker sends requests that are refused, or uploads large cloud copies slowly. No other user may lose a
 * response, an event stream or a cloud copy.
 */
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { PUBLIC_SERVER, startServerProcess, createTestSettings } from '../../scripts/server-process';
import { reportTimes } from '../measure';
import { forkScript } from './fork-script';
import { createMembers } from './members';
import { simulateUsers } from './ordinary-users';

const [PEOPLE, LINES, SLOW_COPIES] = [100, 100, 20];
const [SPAN_MS, LOAD_INTERVAL_MS] = [30_000, 20];
const HEAP_MEGABYTES = 512;
/**
 * The benchmark fails if a response takes longer or the server uses more memory. Response times are measured in
 * processor time of the server, because the machine may be busy with other work. The limit is high, because the largest
 * cloud copy takes three seconds to arrive, and the server works on other requests meanwhile.
 */
const [MAX_RESPONSE_MS, MAX_MEGABYTES] = [5000, 450];

async function measureDuringAttack(
  attackName: string,
  file: URL,
  argsOf: (tokens: string[]) => string[],
): Promise<void> {
  const settings = createTestSettings(mkdtempSync(join(tmpdir(), 'jovimar-bench-')));
  const members = createMembers(settings, PEOPLE + SLOW_COPIES);
  const people = members.splice(0, PEOPLE);
  const server = await startServerProcess(settings.dataDir, PUBLIC_SERVER, {
    heapMegabytes: HEAP_MEGABYTES,
    farMarket: true,
  });
  const proxy = forkScript(new URL('proxy.ts', import.meta.url), server.address);
  const [address] = (await once(proxy, 'message')) as [string];
  const attacker = forkScript(file, address, ...argsOf(members));

  try {
    let { cpuMs, megabytes: largest } = await server.load();
    const over = new AbortController();
    const watchLoad = async (): Promise<void> => {
      for (; !over.signal.aborted; await sleep(LOAD_INTERVAL_MS)) {
        const load = await server.load();
        cpuMs = load.cpuMs;
        largest = Math.max(largest, load.megabytes);
      }
    };
    const day = simulateUsers(address, people, { spanMs: SPAN_MS, clock: () => cpuMs });
    const [results] = await Promise.all([day.finally(() => over.abort()), watchLoad()]);

    const share = `${((100 * results.failed) / results.asked).toFixed(1)} % of ${results.asked.toLocaleString('en')} questions`;
    const size = `${Math.round(largest)} MB`;
    reportTimes(
      `beside ${attackName}, ${share} of ${PEOPLE} others failed (${size}): their slowest answer`,
      [results.slowest],
      {
        limit: MAX_RESPONSE_MS,
      },
    );
    const faults = [...results.faults].map(([fault, times]) => `${times} times ${fault}`);
    if (faults.length > 0) throw new Error(`Others have suffered:\n${faults.join('\n')}`);
    if (largest > MAX_MEGABYTES) throw new Error(`The server has grown to ${size}`);
    attacker.send('What was weak?');
    const [weakness] = (await once(attacker, 'message')) as [string];
    if (weakness) throw new Error(`That is no attack: ${weakness}`);
  } finally {
    attacker.kill('SIGKILL');
    proxy.kill('SIGKILL');
    await server.kill();
    rmSync(settings.dataDir, { recursive: true });
  }
}

await measureDuringAttack('a guest who is refused and hangs up', new URL('refused.ts', import.meta.url), () => [
  `${LINES}`,
]);
await measureDuringAttack(
  `${SLOW_COPIES} large copies that come slowly`,
  new URL('slow-copies.ts', import.meta.url),
  (members) => members,
);

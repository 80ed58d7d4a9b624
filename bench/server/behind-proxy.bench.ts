/**
 * A hundred ordinary people and a hostile guest come through one proxy, which keeps its lines to the server. He asks what is refused,
 * and hangs up. That costs nobody else an answer, and nobody a copy that he was told is stored.
 */
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { FOR_OTHERS, serverProcess, settingsOf } from '../../scripts/server-process';
import { report } from '../measure';
import { apart } from './apart';
import { membersOf } from './members';
import { ordinaryDay } from './people';
import type { Way } from './refused';

const [PEOPLE, LINES] = [100, 100];
const [SPAN_MS, LOOK_MS] = [30_000, 20];
const HEAP_MEGABYTES = 512;
/** More than these fails the bench. Waits are told by what the server has worked meanwhile: others may keep the machine busy. */
const [SLOWEST_MS, MOST_MEGABYTES] = [3000, 400];

const settings = settingsOf(mkdtempSync(join(tmpdir(), 'jovimar-bench-')));
const members = membersOf(settings, PEOPLE);
const server = await serverProcess(settings.dataDir, FOR_OTHERS, { heapMegabytes: HEAP_MEGABYTES, farMarket: true });
const proxy = apart(new URL('proxy.ts', import.meta.url), server.address);
const [address] = (await once(proxy, 'message')) as [string];
const guest = apart(new URL('refused.ts', import.meta.url), address, `${LINES}`);

try {
  let { cpuMs, megabytes: largest } = await server.load();
  const over = new AbortController();
  const look = async (): Promise<void> => {
    for (; !over.signal.aborted; await sleep(LOOK_MS)) {
      const load = await server.load();
      cpuMs = load.cpuMs;
      largest = Math.max(largest, load.megabytes);
    }
  };
  const day = ordinaryDay(address, members, { spanMs: SPAN_MS, clock: () => cpuMs });
  const [heard] = await Promise.all([day.finally(() => over.abort()), look()]);

  guest.send('How did it answer?');
  const [ways] = (await once(guest, 'message')) as [Way[]];
  for (const { name, asMeant, otherwise, hungUpOn } of ways) {
    if (asMeant > otherwise && hungUpOn > 0) continue;
    throw new Error(
      `${name}: ${asMeant} answers as meant, ${otherwise} others, ${hungUpOn} hung up on. That is no attack`,
    );
  }
  const size = `${Math.round(largest)} MB`;
  if (largest > MOST_MEGABYTES) throw new Error(`The server has grown to ${size}`);

  const share = `${((100 * heard.failed) / heard.asked).toFixed(1)} % of ${heard.asked.toLocaleString('en')} questions`;
  const told = `beside a guest who is refused and hangs up, ${share} of 100 others failed (${size})`;
  report(`${told}: their slowest answer`, [heard.slowest], { limit: SLOWEST_MS });
  const faults = [...heard.faults].map(([fault, times]) => `${times} times ${fault}`);
  if (faults.length > 0) throw new Error(`Others have suffered:\n${faults.join('\n')}`);
} finally {
  guest.kill('SIGKILL');
  proxy.kill('SIGKILL');
  await server.kill();
  rmSync(settings.dataDir, { recursive: true });
}

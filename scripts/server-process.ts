/** The real server in a process of its own, to be killed or measured. This file is also what that process runs. */
import { fork } from 'node:child_process';
import { once } from 'node:events';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { setTimeout as sleep } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import type { Source } from '../server/outside/source';
import type { Settings } from '../server/settings';

const SELF = fileURLToPath(import.meta.url);

export interface Load {
  cpuMs: number;
  megabytes: number;
  /** The longest time since the last question in which it could serve nobody. */
  heldMs: number;
}

export function settingsOf(dataDir: string): Settings {
  return { port: 0, host: '127.0.0.1', dataDir, pageDir: null, simulated: true, marketRate: 1e6, unlimited: true };
}

export async function serverProcess(dataDir: string, own: Partial<Settings> = {}) {
  const child = fork(SELF, [dataDir, JSON.stringify(own)], { execArgv: ['--import', 'tsx'] });
  const gone = once(child, 'exit');
  async function heard<T>(): Promise<T> {
    const died = gone.then(() => Promise.reject(new Error('The server has stopped')));
    return (await Promise.race([once(child, 'message'), died]))[0] as T;
  }
  return {
    address: await heard<string>(),
    load(): Promise<Load> {
      child.send('load');
      return heard<Load>();
    },
    /** It gets no chance to finish anything. */
    async kill(): Promise<void> {
      child.kill('SIGKILL');
      await gone;
    },
  };
}

/** As a real exchange: some way off, and with lists of megabytes. */
function farAway(market: Source): Source {
  const list = Buffer.alloc(4e6, '[1,2],');
  return async (request) => {
    await sleep(100);
    if (request.url.includes('/exchangeInfo?long='))
      return { status: 200, type: 'application/json', body: Buffer.from(list) };
    return market(request);
  };
}

if (process.argv[1] === SELF) {
  const { createServer } = await import('../server/app');
  const { simulatedMarket } = await import('../server/simulated');
  const [, , dataDir = '', own = '{}'] = process.argv;
  const settings: Settings = { ...settingsOf(dataDir), ...JSON.parse(own) };
  const server = await createServer(settings, farAway(simulatedMarket()));
  process.on('disconnect', () => process.exit());
  const delay = monitorEventLoopDelay({ resolution: 5 });
  delay.enable();
  process.on('message', () => {
    const { user, system } = process.cpuUsage();
    const heldMs = delay.max / 1e6;
    delay.reset();
    process.send?.({ cpuMs: (user + system) / 1000, megabytes: process.memoryUsage.rss() / 2 ** 20, heldMs });
  });
  process.send?.(await server.listen({ port: settings.port, host: settings.host, backlog: 4096 }));
}

/**
 * Runs the real server in a process of its own, which can be killed or measured. This file is also the script of that
 * process.
 */
import { fork } from 'node:child_process';
import { subscribe } from 'node:diagnostics_channel';
import { once } from 'node:events';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { fileURLToPath } from 'node:url';
import type { FastifyInstance } from 'fastify';
import type { Settings } from '../server/settings';

const SELF = fileURLToPath(import.meta.url);

export interface ServerLoad {
  cpuMs: number;
  megabytes: number;
  /** The longest time for which the event loop was blocked since the previous call of `load`. */
  heldMs: number;
  /** How many connections the server has accepted so far. */
  taken: number;
}

/** A path of the server with the schemas of its query and its body. */
export interface Route {
  methods: readonly string[];
  url: string;
  query: Record<string, JsonSchema>;
  required: readonly string[];
  body: JsonSchema;
}

export interface JsonSchema {
  type?: string;
  enum?: readonly unknown[];
  pattern?: string;
  maxLength?: number;
  minimum?: number;
  maximum?: number;
  const?: unknown;
  anyOf?: readonly JsonSchema[];
  items?: JsonSchema;
  minItems?: number;
  properties?: Record<string, JsonSchema>;
  required?: readonly string[];
}

export function createTestSettings(dataDir: string): Settings {
  return { port: 0, host: '127.0.0.1', dataDir, pageDir: null, simulated: true, marketRate: 1e6, unlimited: true };
}

/** The settings of a public server: behind a proxy and with all limits. */
export const PUBLIC_SERVER = { unlimited: false, marketRate: 50, trustProxy: '127.0.0.1' };

interface ProcessOptions {
  heapMegabytes?: number;
  /** Runs the simulated market in another process instead of the server's own. */
  farMarket?: boolean;
}

export async function startServerProcess(dataDir: string, own: Partial<Settings> = {}, under: ProcessOptions = {}) {
  const heap = under.heapMegabytes ? [`--max-old-space-size=${under.heapMegabytes}`] : [];
  const how = [dataDir, JSON.stringify(own), under.farMarket ? 'far' : ''];
  const child = fork(SELF, how, { execArgv: ['--import', 'tsx', ...heap] });
  const gone = once(child, 'exit');
  async function receiveMessage<T>(): Promise<T> {
    const died = gone.then(() => Promise.reject(new Error('The server has stopped')));
    return (await Promise.race([once(child, 'message'), died]))[0] as T;
  }
  return {
    address: await receiveMessage<string>(),
    load(): Promise<ServerLoad> {
      child.send('load');
      return receiveMessage<ServerLoad>();
    },
    /** Returns all routes of the server with the schemas of their queries and bodies. */
    routes(): Promise<Route[]> {
      child.send('routes');
      return receiveMessage<Route[]>();
    },
    /** Kills the process with SIGKILL, so that the server can't finish anything. */
    async kill(): Promise<void> {
      child.kill('SIGKILL');
      await gone;
    },
  };
}

/**
 * Returns a list to which each route is added when the server registers it. Must be called before the server is
 * created.
 */
function collectRoutes(): Route[] {
  const routes: Route[] = [];
  subscribe('fastify.initialization', (told) => {
    const { fastify } = told as { fastify: FastifyInstance };
    fastify.addHook('onRoute', ({ method, url, schema }) => {
      const methods = [method].flat().filter((one) => one !== 'HEAD');
      const { properties: query = {}, required = [] } = (schema?.querystring ?? {}) as JsonSchema;
      if (methods.length > 0) routes.push({ methods, url, query, required, body: (schema?.body ?? {}) as JsonSchema });
    });
  });
  return routes;
}

if (process.argv[1] === SELF) {
  const routes = collectRoutes();
  const { createServer } = await import('../server/app');
  const { startRemoteMarket } = await import('./remote-market');
  const [, , dataDir = '', own = '{}', market] = process.argv;
  const settings: Settings = { ...createTestSettings(dataDir), ...JSON.parse(own) };
  const server = await createServer(settings, market ? await startRemoteMarket() : undefined);
  process.on('disconnect', () => process.exit());
  let taken = 0;
  server.server.on('connection', () => taken++);
  const delay = monitorEventLoopDelay({ resolution: 5 });
  delay.enable();
  process.on('message', (question) => {
    if (question === 'routes') return void process.send?.(routes);
    const { user, system } = process.cpuUsage();
    const heldMs = delay.max / 1e6;
    delay.reset();
    process.send?.({ cpuMs: (user + system) / 1000, megabytes: process.memoryUsage.rss() / 2 ** 20, heldMs, taken });
  });
  process.send?.(await server.listen({ port: settings.port, host: settings.host, backlog: 4096 }));
}

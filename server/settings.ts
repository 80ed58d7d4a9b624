import { resolve } from 'node:path';

export interface Settings {
  port: number;
  host: string;
  /** What the server keeps. */
  dataDir: string;
  /** The built page; null when something else serves it. */
  pageDir: string | null;
  /** The market answers from this process instead of from the outside services. */
  simulated: boolean;
  /** Market requests a second that one address may send, with a burst of twice as many. */
  marketRate: number;
}

export function settingsFrom(env: Readonly<Record<string, string | undefined>>): Settings {
  const port = Number(env['PORT'] || 8080);
  if (!Number.isInteger(port) || port < 0 || port > 65535) throw new Error(`PORT is not a port: ${env['PORT']}`);
  const market = env['MARKET'] || 'live';
  if (market !== 'live' && market !== 'simulated') throw new Error(`MARKET is "live" or "simulated", not "${market}"`);
  return {
    port,
    host: env['HOST'] || '127.0.0.1',
    dataDir: resolve(env['DATA_DIR'] || 'data'),
    pageDir: resolve('dist'),
    simulated: market === 'simulated',
    marketRate: 50,
  };
}

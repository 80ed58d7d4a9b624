/** Starts a server for a test. It has the simulated market and a free port, unless the given settings say otherwise. */
import { createServer } from '../server/app';
import type { Settings } from '../server/settings';
import { moveSimulatedMarketToQuietDay } from '../server/simulated/price-generator';

// The simulated market begins on a quiet day, because otherwise moods, alerts and trades would differ from day to day.
moveSimulatedMarketToQuietDay();

export async function startServer(own: Pick<Settings, 'dataDir' | 'pageDir'> & Partial<Settings>) {
  const place = { port: own.port ?? 0, host: '127.0.0.1' };
  const server = await createServer({ simulated: true, marketRate: 1000, unlimited: true, ...own, ...place });
  return { server, address: await server.listen(place) };
}

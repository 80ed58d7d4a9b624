import type { FastifyPluginAsync } from 'fastify';
import type { Abilities } from './market';

/** Devices ask this about once a minute, and find in it what they may ask of this server. */
export function health(market: Abilities, features: object): FastifyPluginAsync {
  return async (api) => {
    api.get('/health', async () => ({
      ok: true,
      // Without a mail server the letters still go: into a folder.
      mailOn: true,
      features: { ...(await market.abilities()), alerts: false, ...features },
    }));
  };
}

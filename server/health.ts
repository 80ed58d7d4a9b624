import type { FastifyPluginAsync } from 'fastify';
import type { Abilities } from './market';

/** Devices ask this about once a minute, and find in it what they may ask of this server. */
export function health(market: Abilities): FastifyPluginAsync {
  return async (api) => {
    api.get('/health', async () => ({
      ok: true,
      mailOn: false,
      features: { ...(await market.abilities()), alerts: false, oauth: null },
    }));
  };
}

import type { FastifyPluginAsync } from 'fastify';
import type { MarketFeatureLookup } from './market';

/** Devices ask this about once a minute, and find in it what they may ask of this server. */
export function health(market: MarketFeatureLookup, features: object): FastifyPluginAsync {
  return async (api) => {
    api.get('/health', async () => {
      const able = await market.loadFeatures();
      // Without a mail server letters still go: into a folder. Alerts are checked at the exchange of the candles.
      return { ok: true, mailOn: true, features: { ...able, alerts: able.candles, ...features } };
    });
  };
}

import type { FastifyPluginAsync } from 'fastify';
import type { MarketFeatureLookup } from './market';

/**
 * Adds the HTTP route that devices request about once a minute, to see whether the server is reachable and which
 * features it has.
 */
export function healthRoutes(market: MarketFeatureLookup, otherFeatures: object): FastifyPluginAsync {
  return async (api) => {
    api.get('/health', async () => {
      const marketFeatures = await market.loadFeatures();
      // `mailOn` is true even without a mail server, because e-mails are then stored in a folder. Alerts are checked
      // with the exchange that provides the candles.
      return {
        ok: true,
        mailOn: true,
        features: { ...marketFeatures, alerts: marketFeatures.candles, ...otherFeatures },
      };
    });
  };
}

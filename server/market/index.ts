import type { FastifyPluginAsync } from 'fastify';
import { limited } from '../limits';
import type { Settings } from '../settings';
import type { Source } from '../source';

export interface Abilities {
  abilities(): Promise<{ avg: boolean; candles: boolean }>;
}

export function marketData(_source: Source, settings: Settings): Abilities & { routes: FastifyPluginAsync } {
  return {
    abilities: async () => ({ avg: false, candles: false }),
    routes: async (api) => {
      api.addHook('onRequest', limited(settings.marketRate));
    },
  };
}

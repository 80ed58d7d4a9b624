import { engine } from '../../diary/engine';

const MOST = 30;

/** The user's own order of an asset's actions; null while there is none. */
export function actOrder(stable: boolean): string[] | null {
  const orders = engine.get()?.settings['assetActOrder'] as Partial<Record<string, unknown>> | null | undefined;
  const order = orders?.[stable ? 'stable' : 'market'];
  return Array.isArray(order) ? order.filter((name) => typeof name === 'string').slice(0, MOST) : null;
}

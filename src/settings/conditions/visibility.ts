/** Which skins and parts of the app the users see, and in which season. */
import { isRecord } from '../../foundation/type-guards';
import type { ServerConditions } from './records';

export const MARKETS: readonly string[] = ['mk-mcap', 'mk-fng', 'mk-difficulty', 'mk-etf', 'mk-liq'];
export const SEASONS: readonly string[] = ['autumn', 'winter', 'spring', 'summer'];
/** Hidden from the users until the server says otherwise. */
const DEF_HIDDEN: readonly string[] = ['feature:library', 'feature:bot'];

export interface FeatureState {
  id: string;
  /** This account sees it. */
  visible: boolean;
  open: boolean;
  /** The users don't see it; an administrator does, with a mark. */
  hidden: boolean;
  admin: boolean;
}

export function isVisibleToUsers(cfg: ServerConditions | null, id: string): boolean {
  const item = cfg?.items[id];
  const show = isRecord(item) && item['show'];
  return isRecord(show) ? show['free'] !== false : !DEF_HIDDEN.includes(id);
}

export function getFeatureState(cfg: ServerConditions | null, name: string, admin: boolean): FeatureState {
  // A server that doesn't know the market's sections has the page as one item.
  const bySections = cfg?.items['feature:mk-liq'] !== undefined;
  const id = `feature:${!bySections && name.startsWith('mk-') ? 'markets' : name}`;
  const items = bySections && name === 'markets' ? MARKETS.map((section) => `feature:${section}`) : [id];
  const hidden = !items.some((item) => isVisibleToUsers(cfg, item));
  const visible = admin || !hidden;
  return { id, visible, open: visible, hidden, admin };
}

export function getSeason(cfg: ServerConditions | null): string {
  return cfg && SEASONS.includes(cfg.season) ? cfg.season : 'autumn';
}

/** Decides which themes and parts of the app users see, and which of the four seasonal themes is current. */
import { isRecord } from '../../foundation/type-guards';
import type { OwnerSettings } from './parse-conditions';

export const MARKET_FEATURES: readonly string[] = ['mk-mcap', 'mk-fng', 'mk-difficulty', 'mk-etf', 'mk-liq'];
export const SEASONAL_THEMES: readonly string[] = ['autumn', 'winter', 'spring', 'summer'];
/** The ids of features that are hidden from users unless the server's settings say otherwise. */
const HIDDEN_BY_DEFAULT: readonly string[] = ['feature:library', 'feature:bot'];

export interface FeatureState {
  id: string;
  /** Whether this account sees the feature. */
  visible: boolean;
  open: boolean;
  /** Whether the feature is hidden from users. Administrators still see it, marked as hidden. */
  hidden: boolean;
  admin: boolean;
}

export function isThemeOrFeatureVisible(ownerSettings: OwnerSettings | null, themeOrFeatureId: string): boolean {
  const item = ownerSettings?.items[themeOrFeatureId];
  const show = isRecord(item) && item['show'];
  return isRecord(show) ? show['free'] !== false : !HIDDEN_BY_DEFAULT.includes(themeOrFeatureId);
}

export function getFeatureState(
  ownerSettings: OwnerSettings | null,
  featureName: string,
  isAdmin: boolean,
): FeatureState {
  // An older server knows the page of markets only as a whole, not its sections.
  const bySections = ownerSettings?.items['feature:mk-liq'] !== undefined;
  const id = `feature:${!bySections && featureName.startsWith('mk-') ? 'markets' : featureName}`;
  const items = bySections && featureName === 'markets' ? MARKET_FEATURES.map((section) => `feature:${section}`) : [id];
  const hidden = !items.some((item) => isThemeOrFeatureVisible(ownerSettings, item));
  const visible = isAdmin || !hidden;
  return { id, visible, open: visible, hidden, admin: isAdmin };
}

export function getThemeSeasonOrDefault(ownerSettings: OwnerSettings | null): string {
  return ownerSettings && SEASONAL_THEMES.includes(ownerSettings.season) ? ownerSettings.season : 'autumn';
}

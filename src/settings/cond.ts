/** What the server's owner shows to users: themes, parts of the app, the season and dated events. */
import { server } from '../account/server';
import { QZ } from '../foundation/qz';
import { getServerOwnerSettings, getServerTime } from './conditions/stored-conditions';
import { listCurrentBanners, formatLastDayOfEvent, dismissBanner } from './conditions/events';
import {
  refreshServerOwnerSettings,
  refreshServerOwnerSettingsOnResume,
  updateMaintenanceAndAnnouncements,
  getServerOwnerSettingsSignature,
  startServerOwnerSettingsUpdates,
} from './conditions/refresh';
import {
  getFeatureState,
  type FeatureState,
  MARKET_FEATURES,
  getThemeSeasonOrDefault,
  SEASONAL_THEMES,
  isThemeOrFeatureVisible,
} from './conditions/visibility';
import { renderBannerArea, mountBannerArea } from './notices/banner-area';

function isAdmin(): boolean {
  return server.isAdmin();
}

function shownToUser(id: string): boolean {
  return isThemeOrFeatureVisible(getServerOwnerSettings(), id);
}

function visible(id: string): boolean {
  return isAdmin() || shownToUser(id);
}

function skinVisible(skin: string): boolean {
  return visible(`theme:${skin}`);
}

export const cond = {
  MARKETS: MARKET_FEATURES,
  SEASONS: SEASONAL_THEMES,
  start: startServerOwnerSettingsUpdates,
  onResume: refreshServerOwnerSettingsOnResume,
  fetch: refreshServerOwnerSettings,
  now: getServerTime,
  config: getServerOwnerSettings,
  setService: updateMaintenanceAndAnnouncements,
  sig: getServerOwnerSettingsSignature,
  show: (id: string): { free: boolean } => ({ free: shownToUser(id) }),
  shownToUser,
  visible,
  feature: (name: string): FeatureState => getFeatureState(getServerOwnerSettings(), name, isAdmin()),
  season: (): string => getThemeSeasonOrDefault(getServerOwnerSettings()),
  seasonal: (skin: string): boolean => SEASONAL_THEMES.includes(skin),
  skinVisible,
  skinOpen: skinVisible,
  /** Whether users can see the exchange rates of currency exchange services. Always true. */
  bestchange: (): boolean => true,
  dateOf: formatLastDayOfEvent,
  banners: listCurrentBanners,
  dismiss: dismissBanner,
  bannerHtml: renderBannerArea,
  mountBanner: mountBannerArea,
};

QZ.cond = cond;

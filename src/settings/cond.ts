/** What the server's owner shows to users: themes, parts of the app, the season and dated events. */
import { server } from '../account/server';
import { QZ } from '../foundation/qz';
import { config, now } from './conditions/stored-conditions';
import { banners, dateOf, dismiss } from './conditions/events';
import { refreshOwnerSettings, onResume, setService, sig, start } from './conditions/refresh';
import {
  getFeatureState,
  type FeatureState,
  MARKETS,
  getThemeSeasonOrDefault,
  SEASONS,
  isVisibleToUsers,
} from './conditions/visibility';
import { bannerHtml, mountBanner } from './notices/banner-area';

function isAdmin(): boolean {
  return server.isAdmin();
}

function shownToUser(id: string): boolean {
  return isVisibleToUsers(config(), id);
}

function visible(id: string): boolean {
  return isAdmin() || shownToUser(id);
}

function skinVisible(skin: string): boolean {
  return visible(`theme:${skin}`);
}

export const cond = {
  MARKETS,
  SEASONS,
  start,
  onResume,
  fetch: refreshOwnerSettings,
  now,
  config,
  setService,
  sig,
  show: (id: string): { free: boolean } => ({ free: shownToUser(id) }),
  shownToUser,
  visible,
  feature: (name: string): FeatureState => getFeatureState(config(), name, isAdmin()),
  season: (): string => getThemeSeasonOrDefault(config()),
  seasonal: (skin: string): boolean => SEASONS.includes(skin),
  skinVisible,
  skinOpen: skinVisible,
  /** Whether users can see the exchange rates of currency exchange services. Always true. */
  bestchange: (): boolean => true,
  dateOf,
  banners,
  dismiss,
  bannerHtml,
  mountBanner,
};

QZ.cond = cond;

/**
 * The app's shell as one object: the live state and everything that the shell does. Its folders are listed here from
 * the lowest to the highest. Each folder uses only those that come before it in the list.
 *
 * - `appearance`: themes, light and dark, language
 * - `pages`: the list of pages, and navigation by clicks and swipes
 * - `rates`: exchange rates of the dollar
 * - `kit`: how every screen draws money, assets and operations (`vc`)
 * - `days`: closing of finished days
 * - `quotes`: the user's list of quotes
 * - `frame`: header, side bar, tab bar, side menu, status, Back
 * - `live`: the loops that keep prices and today's figures current, and the handlers of the app's events
 * - `start`: from the first script to the first screen, with the splash
 */
import { QZ } from '../foundation/qz';
import { goBack } from './frame/back';
import { updateBell } from './frame/bell';
import { setCategoriesEnabled } from './frame/change-categories';
import { renderShell } from './frame/shell';
import { drawer } from './frame/side-menu';
import { loop } from './live/loop';
import { pauseApp, resumeApp, openAlertHistory } from './live/pause';
import { setSkin } from './appearance/change-skin';
import { setLanguage } from './appearance/language';
import { renderThemedAppLogo, renderThemedCommunityLogo } from './appearance/logo';
import { getMessageIfSeasonChanged } from './appearance/season';
import { applyAppearanceSettings } from './appearance/settings';
import {
  getChosenSkin,
  getAnimatedTheme,
  isOutOfSeasonSkin,
  getActiveSkin,
  SKINS,
  listAvailableSkins,
} from './appearance/skins';
import { applyColorScheme, getColorScheme, applyDeviceColorScheme } from './appearance/theme';
import {
  HIDEABLE_PAGES,
  canOpenPage,
  canUseTool,
  HIDEABLE_TOOLS,
  isToolButtonVisible,
  canOpenToolOrWarn,
} from './pages/feature-access';
import { shrinkHeaderTextsToFit, goToPage, redrawCurrentPage } from './pages/navigation';
import { openPageOrWarn } from './pages/open-page';
import { PAGES_WITHOUT_TAB_BAR, MAIN_TABS, getParentPageId, PAGES_OUTSIDE_TABS } from './pages/pages';
import { cancelSwipe } from './pages/swipe';
import { areCategoriesEnabled, listVisibleTabs, isMainTabVisible } from './pages/tabs';
import { bootApp } from './start/boot';
import { importBundledHistory } from './start/prepare-diary';
import { tryReadBundledPortfolioHistory } from './start/bundled-history';
import { state } from './state';

const shell = {
  boot: bootApp,
  renderShell,
  updateBell,
  drawer,
  NAV: MAIN_TABS,
  ENVS: PAGES_WITHOUT_TAB_BAR,
  PLACES: PAGES_OUTSIDE_TABS,
  parentView: getParentPageId,
  categoriesOn: areCategoriesEnabled,
  tabVisible: isMainTabVisible,
  tabs: listVisibleTabs,
  setCategories: setCategoriesEnabled,
  go: goToPage,
  rerender: redrawCurrentPage,
  fitHeader: shrinkHeaderTextsToFit,
  swipeReset: cancelSwipe,
  FEATURES: HIDEABLE_PAGES,
  TOOLS: HIDEABLE_TOOLS,
  featureOk: canOpenPage,
  openFeature: openPageOrWarn,
  toolSeen: isToolButtonVisible,
  toolOk: canUseTool,
  toolTry: canOpenToolOrWarn,
  SKINS,
  skin: getActiveSkin,
  chosenSkin: getChosenSkin,
  skinsShown: listAvailableSkins,
  offSeason: isOutOfSeasonSkin,
  mood: getAnimatedTheme,
  logo: renderThemedAppLogo,
  voiceLogo: renderThemedCommunityLogo,
  seasonCheck: getMessageIfSeasonChanged,
  setSkin,
  applySettings: applyAppearanceSettings,
  applyTheme: applyColorScheme,
  effectiveTheme: getColorScheme,
  setLanguage,
  checkPreload: tryReadBundledPortfolioHistory,
  applyPreload: importBundledHistory,
  onPause: pauseApp,
  onResume: resumeApp,
};

/** The app's shell as other modules use it: its state, its functions and its live loops. */
export const app = Object.assign(state, shell, loop);
QZ.app = app;

/** The native host calls these functions. */
Object.assign(QZ, {
  onBack: goBack,
  onPause: pauseApp,
  onResume: resumeApp,
  onSystemTheme: applyDeviceColorScheme,
  openAlerts: openAlertHistory,
});

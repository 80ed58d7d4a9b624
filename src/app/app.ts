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
import { onBack } from './frame/back';
import { updateBell } from './frame/bell';
import { setCategories } from './frame/change-categories';
import { renderShell } from './frame/shell';
import { drawer } from './frame/side-menu';
import { loop } from './live/loop';
import { onPause, onResume, openAlerts } from './live/pause';
import { setSkin } from './appearance/change-skin';
import { setLanguage } from './appearance/language';
import { logo, voiceLogo } from './appearance/logo';
import { seasonCheck } from './appearance/season';
import { applySettings } from './appearance/settings';
import { chosenSkin, mood, offSeason, skin, SKINS, skinsShown } from './appearance/skins';
import { applyTheme, effectiveTheme, applyDeviceColorScheme } from './appearance/theme';
import { FEATURES, featureOk, toolOk, TOOLS, toolSeen, toolTry } from './pages/feature-access';
import { fitHeader, go, rerender } from './pages/navigation';
import { openFeature } from './pages/open-page';
import { ENVS, NAV, parentView, PLACES } from './pages/pages';
import { swipeReset } from './pages/swipe';
import { categoriesOn, tabs, tabVisible } from './pages/tabs';
import { boot } from './start/boot';
import { applyPreload } from './start/prepare-diary';
import { checkPreload } from './start/bundled-history';
import { state } from './state';

const shell = {
  boot,
  renderShell,
  updateBell,
  drawer,
  NAV,
  ENVS,
  PLACES,
  parentView,
  categoriesOn,
  tabVisible,
  tabs,
  setCategories,
  go,
  rerender,
  fitHeader,
  swipeReset,
  FEATURES,
  TOOLS,
  featureOk,
  openFeature,
  toolSeen,
  toolOk,
  toolTry,
  SKINS,
  skin,
  chosenSkin,
  skinsShown,
  offSeason,
  mood,
  logo,
  voiceLogo,
  seasonCheck,
  setSkin,
  applySettings,
  applyTheme,
  effectiveTheme,
  setLanguage,
  checkPreload,
  applyPreload,
  onPause,
  onResume,
};

/** The app's shell as other modules use it: its state, its functions and its live loops. */
export const app = Object.assign(state, shell, loop);
QZ.app = app;

/** The native host calls these functions. */
Object.assign(QZ, { onBack, onPause, onResume, onSystemTheme: applyDeviceColorScheme, openAlerts });

/**
 * The shell's face: the live state and everything that the shell does, in one object. The rooms behind it, from the
 * ground up; each needs only those before it:
 *
 * - `look`: skins, light and dark, language
 * - `pages`: which there are and the ways between them: taps and swipes
 * - `rates`: what a dollar costs in other money
 * - `kit`: money, assets, operations as every screen draws them (`vc`)
 * - `days`: finished days close by themselves
 * - `quotes`: the user's list of instruments
 * - `frame`: header, side bar, tab bar, side menu, status, Back
 * - `live`: the loops that keep prices and today's figures current, and what follows when a room has announced a change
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
import { setSkin } from './look/change-skin';
import { setLanguage } from './look/language';
import { logo, voiceLogo } from './look/logo';
import { seasonCheck } from './look/season';
import { applySettings } from './look/settings';
import { chosenSkin, mood, offSeason, skin, SKINS, skinsShown } from './look/skins';
import { applyTheme, effectiveTheme, followDeviceColorScheme } from './look/theme';
import { FEATURES, featureOk, toolOk, TOOLS, toolSeen, toolTry } from './pages/feature-access';
import { fitHeader, go, rerender } from './pages/navigation';
import { openFeature } from './pages/open-page';
import { ENVS, NAV, parentView, PLACES } from './pages/pages';
import { swipeReset } from './pages/swipe';
import { categoriesOn, tabs, tabVisible } from './pages/tabs';
import { boot } from './start/boot';
import { applyPreload } from './start/prepare-data';
import { checkPreload } from './start/preloaded-history';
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

/** Each group of operations is one record, joined here. */
export const app = Object.assign(state, shell, loop);
QZ.app = app;

/** What the host calls. */
Object.assign(QZ, { onBack, onPause, onResume, onSystemTheme: followDeviceColorScheme, openAlerts });

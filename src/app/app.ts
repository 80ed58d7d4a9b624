/**
 * The shell's face: the live state and everything that the shell does, in one object. The rooms behind it:
 *
 * - `start`: from the first script to the first screen, with the splash
 * - `frame`: header, side bar, tab bar, side menu, status
 * - `pages`: which there are and the ways between them: taps, swipes, Back
 * - `look`: skins, light and dark, language
 * - `live`: the loops that keep prices and today's figures current
 * - `days`: finished days close by themselves · `rates`: what a dollar costs in other money
 * - `quotes`: the user's list of instruments · `kit`: money, assets, operations as every screen draws them (`vc`)
 */
import { QZ } from '../foundation/qz';
import { updateBell } from './frame/bell';
import { renderShell } from './frame/shell';
import { drawer } from './frame/side-menu';
import { loop } from './live/loop';
import { setSkin } from './look/change-skin';
import { setLanguage } from './look/language';
import { logo, voiceLogo } from './look/logo';
import { seasonCheck } from './look/season';
import { applySettings } from './look/settings';
import { chosenSkin, mood, offSeason, skin, SKINS, skinsShown } from './look/skins';
import { applyTheme, effectiveTheme, followDevice } from './look/theme';
import { onBack } from './pages/back';
import { setCategories } from './pages/change-categories';
import { FEATURES, featureOk, toolOk, TOOLS, toolSeen, toolTry } from './pages/gates';
import { fitHeader, go, rerender } from './pages/go';
import { openFeature } from './pages/open-page';
import { ENVS, NAV, parentView, PLACES } from './pages/pages';
import { swipeReset } from './pages/swipe';
import { categoriesOn, tabs, tabVisible } from './pages/tabs';
import { onPause, onResume, openAlerts } from './pause';
import { boot } from './start/boot';
import { applyPreload } from './start/prepare-data';
import { checkPreload } from './start/shipped-history';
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
Object.assign(QZ, { onBack, onPause, onResume, onSystemTheme: followDevice, openAlerts });

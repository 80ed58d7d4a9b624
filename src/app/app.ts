/** The shell's face: the live state and everything that the shell does, in one object. */
import { QZ } from '../foundation/qz';
import { onBack } from './back';
import { updateBell } from './bell';
import { setCategories } from './change-categories';
import { setSkin } from './change-skin';
import { FEATURES, featureOk, toolOk, TOOLS, toolSeen, toolTry } from './gates';
import { fitHeader, go, rerender } from './go';
import { setLanguage } from './language';
import { logo, voiceLogo } from './logo';
import { loop } from './loop';
import { openFeature } from './open-page';
import { ENVS, NAV, parentView, PLACES } from './pages';
import { onPause, onResume, openAlerts } from './pause';
import { applyPreload } from './prepare-data';
import { seasonCheck } from './season';
import { applySettings } from './settings';
import { renderShell } from './shell';
import { checkPreload } from './shipped-history';
import { drawer } from './side-menu';
import { chosenSkin, mood, offSeason, skin, SKINS, skinsShown } from './skins';
import { state } from './state';
import { swipeReset } from './swipe';
import { categoriesOn, tabs, tabVisible } from './tabs';
import { applyTheme, effectiveTheme, followDevice } from './theme';

const shell = {
  renderShell, updateBell, drawer,
  NAV, ENVS, PLACES, parentView, categoriesOn, tabVisible, tabs, setCategories,
  go, rerender, fitHeader, swipeReset,
  FEATURES, TOOLS, featureOk, openFeature, toolSeen, toolOk, toolTry,
  SKINS, skin, chosenSkin, skinsShown, offSeason, mood, logo, voiceLogo, seasonCheck, setSkin,
  applySettings, applyTheme, effectiveTheme, setLanguage,
  checkPreload, applyPreload,
  onPause, onResume,
};

/** Each group of operations is one record, joined here. */
export const app = Object.assign(state, shell, loop);
QZ.app = app;

/** What the host calls. */
Object.assign(QZ, { onBack, onPause, onResume, onSystemTheme: followDevice, openAlerts });

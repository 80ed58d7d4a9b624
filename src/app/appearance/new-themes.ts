/** Applies or announces themes that are new in a version, once for each diary. */
import { engine } from '../../diary/engine';
import type { Diary } from '../../diary/types';
import { store } from '../../foundation/store';
import { state } from '../state';
import { getMessageIfSeasonChanged } from './season';

let hasCheckedSeason = false;

function isQuiet(): boolean {
  return Boolean((globalThis as { QZ_NO_AUTUMN_TOAST?: unknown }).QZ_NO_AUTUMN_TOAST);
}

function introduceThemes(doc: Diary): void {
  const { settings } = doc;
  const hasData = doc.assets.length > 0 || doc.days.length > 0;
  const isUsed = hasData || doc.ops.some((op) => op.type !== 'note');

  if (!settings.autumnIntro && (!settings.skin || settings.skin === 'standard')) settings.skin = 'autumn';
  if (!settings.spbIntro) {
    settings.skin = 'spb';
    state.spbIntro = isUsed && !isQuiet();
  }
  if (!settings.fbIntro) state.fbIntro = hasData && !state.spbIntro && !isQuiet();
  if (!settings.wsIntro) state.wsIntro = hasData && !state.spbIntro && !state.fbIntro && !isQuiet();

  let changed = false;
  for (const key of ['autumnIntro', 'spbIntro', 'fbIntro', 'wsIntro'] as const) {
    changed ||= !settings[key];
    settings[key] ||= state.version;
  }
  if (changed) store.save(1000);
}

/**
 * Selects or announces themes that are new to this diary. The first call after a start also checks whether the season
 * has changed.
 */
export function introduceNewThemes(): void {
  const doc = engine.get();
  if (!doc) return;
  introduceThemes(doc);
  if (hasCheckedSeason) return;
  hasCheckedSeason = true;
  state.seasonIntro = getMessageIfSeasonChanged();
}

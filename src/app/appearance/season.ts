/** Tells users of the seasonal theme once when the season has changed. The app's server sets the season. */
import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { store } from '../../foundation/store';
import { getActiveSkin } from './skins';

const SEASON_MESSAGES = new Map([
  ['autumn', 'Пришла осень: сезонная тема сменилась осенней'],
  ['winter', 'Пришла зима: сезонная тема сменилась зимней'],
  ['spring', 'Пришла весна: сезонная тема сменилась весенней'],
  ['summer', 'Пришло лето: сезонная тема сменилась летней'],
]);

function getSeasonMessage(before: string, now: string): string | null {
  if (before === 'autumn' && now === 'winter') return T('Пришла зима: осенняя тема сменилась зимней');
  if (before === 'winter' && now === 'autumn') return T('Снова осень: зимняя тема сменилась осенней');
  const phrase = SEASON_MESSAGES.get(now);
  return phrase ? T(phrase) : null;
}

/**
 * Remembers the current season as seen, and returns the message about it. Returns null if the season hasn't changed
 * since the last check, if this is the diary's first check, or if the seasonal theme isn't active.
 */
export function getMessageIfSeasonChanged(): string | null {
  const settings = engine.get()?.settings;
  if (!settings || !QZ.cond) return null;
  const now = QZ.cond.season();
  const before = typeof settings.seasonSeen === 'string' ? settings.seasonSeen : null;
  if (before === now) return null;
  settings.seasonSeen = now;
  store.save(1000);
  const seen = QZ.cond.seasonal(settings.skin ?? '') && getActiveSkin().id === now;
  return seen && before ? getSeasonMessage(before, now) : null;
}

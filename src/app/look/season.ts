/** The season turns with the owner's server, and whoever wears the seasonal skin hears of it once. */
import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { store } from '../../foundation/store';
import { skin } from './skins';

const CAME = new Map([
  ['autumn', 'Пришла осень: сезонная тема сменилась осенней'],
  ['winter', 'Пришла зима: сезонная тема сменилась зимней'],
  ['spring', 'Пришла весна: сезонная тема сменилась весенней'],
  ['summer', 'Пришло лето: сезонная тема сменилась летней'],
]);

function message(before: string, now: string): string | null {
  if (before === 'autumn' && now === 'winter') return T('Пришла зима: осенняя тема сменилась зимней');
  if (before === 'winter' && now === 'autumn') return T('Снова осень: зимняя тема сменилась осенней');
  const phrase = CAME.get(now);
  return phrase ? T(phrase) : null;
}

/** The message that is due now, if any; notes the season as seen. */
export function seasonCheck(): string | null {
  const settings = engine.get()?.settings;
  if (!settings || !QZ.cond) return null;
  const now = QZ.cond.season();
  const before = typeof settings.seasonSeen === 'string' ? settings.seasonSeen : null;
  if (before === now) return null;
  settings.seasonSeen = now;
  store.save(1000);
  const seen = QZ.cond.seasonal(settings.skin ?? '') && skin().id === now;
  return seen && before ? message(before, now) : null;
}

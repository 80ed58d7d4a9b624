/** The time of day in the stadium: the user's choice, or else by the clock. */

export const STADIUM_TIMES = [
  ['auto', 'По часам'],
  ['day', 'День'],
  ['evening', 'Вечер'],
  ['night', 'Ночь'],
] as const;

export type MatchTime = 'day' | 'evening' | 'night';

let fixedMoment = 0;

/** Sets a moment that replaces the current time, for tests. Without a moment the device's clock counts again. */
export function setTestTime(moment?: number | Date | null): void {
  fixedMoment = Number(moment ?? 0);
}

/**
 * Returns the time of day in the stadium. If the user has chosen "auto", the clock decides, but in light mode it is
 * always day, so that the dark text stands on a bright stadium.
 */
export function getMatchTime(chosen: string, light: boolean, moment = fixedMoment || Date.now()): MatchTime {
  if (chosen === 'day' || chosen === 'evening' || chosen === 'night') return chosen;
  const hour = new Date(moment).getHours();
  if (light || (hour >= 8 && hour < 17)) return 'day';
  return hour >= 17 && hour < 20 ? 'evening' : 'night';
}

/** When the match is played: by the person's choice, else by the look and the clock. */

export const TIMES = [
  ['auto', 'По часам'],
  ['day', 'День'],
  ['evening', 'Вечер'],
  ['night', 'Ночь'],
] as const;

export type MatchTime = 'day' | 'evening' | 'night';

let fixedMoment = 0;

/** Without a moment, the device's clock counts again. */
export function fixClock(moment?: number | Date | null): void {
  fixedMoment = Number(moment ?? 0);
}

/** The light look has a day match at any hour, so that its dark texts stand on a bright stadium. */
export function dayPart(chosen: string, light: boolean, moment = fixedMoment || Date.now()): MatchTime {
  if (chosen === 'day' || chosen === 'evening' || chosen === 'night') return chosen;
  const hour = new Date(moment).getHours();
  if (light || (hour >= 8 && hour < 17)) return 'day';
  return hour >= 17 && hour < 20 ? 'evening' : 'night';
}

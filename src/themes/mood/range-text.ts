import { T } from '../../foundation/i18n';
import { formatNumber } from '../../foundation/text/numbers';
import { getMoodThresholds } from './moods';

const percent = (share: number): string => `${formatNumber(share * 100, 1, { trim: true, sign: true })}%`;

/**
 * Returns a translated text with the range of the day's change that brings a mood. `sens` is the chosen sensitivity.
 */
export function describeMoodRange(mood: string, sens?: string): string {
  const { flat, crash, rally } = getMoodThresholds(sens);
  const between = (low: number, high: number): string => T('от {a} до {b}', { a: percent(low), b: percent(high) });
  if (mood === 'gold') return T('от {a} за день', { a: percent(rally) });
  if (mood === 'sun') return between(flat, rally);
  if (mood === 'clouds') return between(-flat, flat);
  if (mood === 'rain') return between(-crash, -flat);
  return T('ниже {a}', { a: percent(-crash) });
}

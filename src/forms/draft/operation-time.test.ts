import { describe, expect, test } from 'vitest';
import { getMomentAtTimeOfDay } from '../../diary/document/moments';
import { NOW, TODAY } from '../fixture';
import { resolveOperationTime, type DayAndTime } from './operation-time';

const PAST = '2026-03-01';
const MINUTE_END = 59_999;

describe('an operation happens', () => {
  const stored = getMomentAtTimeOfDay(PAST, '09:00') + 5;

  test.each<[name: string, when: DayAndTime, opened: (DayAndTime & { t?: number }) | undefined, moment: number]>([
    [
      'now when its time is left as the form opened, minutes ago',
      { d: TODAY, time: '15:02' },
      { d: TODAY, time: '15:02' },
      NOW,
    ],
    ['now when its time is this minute', { d: TODAY, time: '15:20' }, undefined, NOW],
    [
      'at the end of a typed minute',
      { d: TODAY, time: '15:02' },
      { d: TODAY, time: '15:20' },
      getMomentAtTimeOfDay(TODAY, '15:02') + MINUTE_END,
    ],
    [
      'at the end of that minute of another day',
      { d: PAST, time: '9:05' },
      { d: TODAY, time: '9:05' },
      getMomentAtTimeOfDay(PAST, '09:05') + MINUTE_END,
    ],
    ['at noon of a day without a time', { d: PAST, time: '' }, undefined, getMomentAtTimeOfDay(PAST, '12:00')],
    ['at noon of today without a time', { d: TODAY, time: '' }, undefined, getMomentAtTimeOfDay(TODAY, '12:00')],
    ['as stored when nothing changed', { d: PAST, time: '09:00' }, { d: PAST, time: '09:00', t: stored }, stored],
    [
      'as stored when only its time was taken away',
      { d: PAST, time: '' },
      { d: PAST, time: '09:00', t: stored },
      stored,
    ],
    [
      'at its new time',
      { d: PAST, time: '09:01' },
      { d: PAST, time: '09:00', t: stored },
      getMomentAtTimeOfDay(PAST, '09:01') + MINUTE_END,
    ],
    [
      'at noon of its new day',
      { d: TODAY, time: '' },
      { d: PAST, time: '', t: stored },
      getMomentAtTimeOfDay(TODAY, '12:00'),
    ],
  ])('%s', (_, when, opened, moment) => {
    expect(resolveOperationTime(when, NOW, opened)).toBe(moment);
  });

  test('now when it is entered for today before noon without a time', () => {
    const morning = getMomentAtTimeOfDay(TODAY, '08:30');
    expect(resolveOperationTime({ d: TODAY, time: '' }, morning)).toBe(morning);
  });
});

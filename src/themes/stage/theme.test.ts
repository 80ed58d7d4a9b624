// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { lock as appLock } from '../../account/lock';
import { getActiveSkin } from '../../app/appearance/skins';
import { state } from '../../app/state';
import { engine } from '../../diary/engine';
import { createClosedDay, createDiary, createOperation } from '../../diary/fixture';
import type { Day, Diary, LiveView, Operation } from '../../diary/types';
import { QZ } from '../../foundation/qz';
import { captureToasts } from '../../foundation/ui/toasts-fixture';
import { createMoodTheme, type ThemeDefinition } from './theme';
import type { MoodState, MoodPainter } from './painter';

const NAMES = { gold: '', sun: '', clouds: '', rain: '', storm: '' };
const SCRIPT: ThemeDefinition<object, MoodPainter> = {
  skin: getActiveSkin().id,
  key: 'fb',
  defaults: {},
  NAMES,
  DESC: NAMES,
  toasts: { gold: 'rally {p}', storm: 'crash {p}', ms: 1 },
  getRootMarks: () => ({}),
};

const [EARLIER, YESTERDAY, TODAY, TOMORROW] = ['2024-03-08', '2024-03-09', '2024-03-10', '2024-03-11'];

/**
 * Returns the live figures of the day `d`. `ret` and `zlotys` are the portfolio's change on that day in dollars and in
 * zlotys; 0.02 means 2 %.
 */
function dayOf(ret: number, zlotys = ret, d = TODAY): LiveView {
  return { d, ret, pnl: 1000 * ret, a: {}, cur: { PLN: { ret: zlotys, pnl: 4000 * zlotys } } } as unknown as LiveView;
}

const deposit = (d: Day): Operation => createOperation(d, 'deposit', { asset: 'USDT', qty: 100 });

function open(fields: Partial<Diary> = {}, displayCur = 'USD'): void {
  const doc = createDiary({ ops: [deposit(YESTERDAY)], days: [createClosedDay(YESTERDAY, {})], ...fields });
  Object.assign(doc.settings, { curList: ['USD', 'PLN'], displayCur });
  engine.set(doc);
}

beforeEach(() => {
  vi.setSystemTime(`${TODAY}T12:00`);
  state.catchingUp = false;
  open();
});
afterEach(() => void vi.useRealTimers());

it('announces no mood while the setup is open', () => {
  const { face } = createMoodTheme(SCRIPT);
  const said = captureToasts();
  const day = (ret: number): void => face.onLive(dayOf(ret));
  let setup = true;
  QZ.setup = { isOpen: () => setup } as typeof QZ.setup;
  face.apply();
  day(0.3);
  day(-0.3);
  expect([face.mode(), said]).toEqual(['storm', []]);
  setup = false;
  day(0.3);
  expect(said).toEqual(['rally +30,00%']);
});

it('while today’s change is unknown the mood stays, unless it was that of another day or portfolio', () => {
  const { face } = createMoodTheme(SCRIPT);
  const said = captureToasts();
  face.apply();
  const moodAt = (unknown: boolean, day: LiveView): string => {
    state.catchingUp = unknown;
    face.onLive(day);
    return face.mode();
  };
  expect(moodAt(false, dayOf(0.02))).toBe('sun');
  expect(moodAt(true, dayOf(-0.3))).toBe('sun');
  expect(moodAt(true, dayOf(-0.3, -0.3, TOMORROW))).toBe('clouds');
  expect(moodAt(false, dayOf(0.02, 0.02, TOMORROW))).toBe('sun');
  vi.setSystemTime(`${TOMORROW}T12:00`);
  open({ pfId: 'another', days: [createClosedDay(TODAY, {})] });
  expect(moodAt(true, dayOf(-0.3, -0.3, TOMORROW))).toBe('clouds');
  expect(said).toEqual([]);
  expect([moodAt(false, dayOf(-0.05, -0.05, TOMORROW)), said]).toEqual(['storm', ['crash −5,00%']]);
});

it.each([
  ['in dollars', {}, 'USD', 0.05, ['rally +6,00%']],
  ['in the display currency', {}, 'PLN', 0.05, ['rally +5,00%']],
  ['not when the display currency shows a loss', {}, 'PLN', -0.01, []],
  ['not when the display currency shows no change', {}, 'PLN', 0.00001, []],
  ['not before a first day is closed', { ops: [deposit(TODAY)], days: [] }, 'USD', 0.05, []],
  ['not for several days at once', { ops: [deposit(EARLIER)], days: [createClosedDay(EARLIER, {})] }, 'USD', 0.05, []],
])('a rally is announced %s', (_, fields, cur, zlotys, told) => {
  open(fields, cur);
  const { face } = createMoodTheme(SCRIPT);
  const said = captureToasts();
  face.apply();
  face.onLive(dayOf(0.06, zlotys));
  expect([face.mode(), said]).toEqual(['gold', told]);
});

const tick = (ret: number, d = TODAY): void => QZ.emit('live', dayOf(ret, ret, d));

describe('while the app is locked', () => {
  let isLocked = false;
  const lock = (): void => void (isLocked = true);
  const unlock = (): void => {
    isLocked = false;
    QZ.emit('lock:open');
  };

  beforeEach(() => {
    vi.spyOn(appLock, 'isLocked').mockImplementation(() => isLocked);
    createMoodTheme(SCRIPT).face.apply();
    createMoodTheme({ ...SCRIPT, skin: 'another' }).face.apply();
    tick(0);
  });
  afterEach(() => void vi.restoreAllMocks());

  it('no mood is announced, and after unlocking only the current one is', () => {
    const said = captureToasts();
    lock();
    for (const ret of [0.05, -0.0416, -0.052]) tick(ret);
    expect(said).toEqual([]);
    unlock();
    tick(-0.053);
    expect(said).toEqual(['crash −5,20%']);
    lock();
    tick(-0.06);
    unlock();
    expect(said).toHaveLength(1);
  });

  it('a mood that ends before unlocking isn’t announced, nor is one of another day', () => {
    const said = captureToasts();
    lock();
    tick(-0.0416);
    tick(-0.0303);
    unlock();
    lock();
    tick(-0.05);
    vi.setSystemTime(`${TOMORROW}T00:00`);
    open({ days: [createClosedDay(TODAY, {})] });
    tick(0, TOMORROW);
    unlock();
    expect(said).toEqual([]);
  });

  it('a mood is announced later when today’s change isn’t known yet at unlocking', () => {
    const said = captureToasts();
    lock();
    tick(-0.0416);
    state.catchingUp = true;
    tick(-0.0416);
    unlock();
    expect(said).toEqual([]);
    state.catchingUp = false;
    tick(-0.05);
    expect(said).toEqual(['crash −5,00%']);
  });
});

describe('the mood label above the total', () => {
  it.each([
    ['dollars', 'USD', 0.0029, 'rain'],
    ['money that fell as well', 'PLN', -0.0001, 'rain'],
    ['money that stood still', 'PLN', 0, 'clouds'],
    ['money that rose', 'PLN', 0.0029, 'clouds'],
  ])('in %s doesn’t contradict the change below it, unless the user previews a mood', (_, cur, zlotys, tag) => {
    open({}, cur);
    const { face } = createMoodTheme(SCRIPT);
    face.apply();
    face.onLive(dayOf(-0.02, zlotys));
    expect([face.mode(), face.tagMode()]).toEqual(['rain', tag]);
    face.preview('storm');
    expect(face.tagMode()).toBe('storm');
    face.preview(null);
    expect(face.tagMode()).toBe(tag);
  });

  it('stays the same while the change is close to zero or unknown for a moment', () => {
    open({}, 'PLN');
    const { face } = createMoodTheme(SCRIPT);
    face.apply();
    const tags = [-0.0001, 0.0001, -0.0001, null, -0.0001, -0.002, null, -0.0001].map((zlotys) => {
      state.catchingUp = zlotys === null;
      face.onLive(dayOf(-0.02, zlotys ?? -0.02));
      return face.tagMode();
    });
    expect(tags.join(' ')).toBe('rain clouds clouds clouds clouds rain rain rain');
  });
});

it('a painter gets the change in the display currency, while the mood follows the change in dollars', async () => {
  open({}, 'PLN');
  let moodState: MoodState<object> | undefined;
  const paint = (_: unknown, given: MoodState<object>): MoodPainter => {
    moodState = given;
    return { rate: () => 0, still() {}, step() {}, draw() {} };
  };
  const { face } = createMoodTheme({
    ...SCRIPT,
    painter: { budget: { key: 'x', maxRateWhileScrolling: 1 }, load: async () => ({ paint }) },
  });
  face.apply();
  face.onLive(dayOf(-0.02, 0.01));
  await expect.poll(() => moodState?.ret).toBe(0.01);
  expect(face.mode()).toBe('rain');
});

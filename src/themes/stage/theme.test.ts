// @vitest-environment happy-dom
import { expect, it } from 'vitest';
import { skin } from '../../app/look/skins';
import { engine } from '../../diary/engine';
import { diary } from '../../diary/fixture';
import type { LiveView } from '../../diary/types';
import { QZ } from '../../foundation/qz';
import { noteToasts } from '../../foundation/ui/toasts-fixture';
import { createTheme, type Script } from './theme';
import type { Cue, MoodPainter } from './painter';

const NAMES = { gold: '', sun: '', clouds: '', rain: '', storm: '' };
const SCRIPT: Script<object, MoodPainter> = {
  skin: skin().id,
  key: 'fb',
  defaults: {},
  NAMES,
  DESC: NAMES,
  toasts: { gold: 'rally', storm: 'crash', ms: 1 },
  marks: () => ({}),
};

it('says nothing of the day over the set-up', () => {
  const { face } = createTheme(SCRIPT);
  const said = noteToasts();
  const day = (ret: number): void => face.onLive({ ret } as LiveView);
  let setup = true;
  QZ.setup = { isOpen: () => setup } as typeof QZ.setup;
  face.apply();
  day(0.3);
  day(-0.3);
  expect([face.mode(), said]).toEqual(['storm', []]);
  setup = false;
  day(0.3);
  expect(said).toEqual(['rally']);
});

it('a painter writes the day as it stands under the total, while the mood follows dollars', async () => {
  const doc = diary();
  Object.assign(doc.settings, { curList: ['USD', 'PLN'], displayCur: 'PLN' });
  engine.set(doc);
  let cue: Cue<object> | undefined;
  const paint = (_: unknown, given: Cue<object>): MoodPainter => {
    cue = given;
    return { rate: () => 0, still() {}, step() {}, draw() {} };
  };
  const { face } = createTheme({
    ...SCRIPT,
    painter: { budget: { key: 'x', scrollCap: 1 }, load: async () => ({ paint }) },
  });
  face.apply();
  face.onLive({ ret: -0.02, cur: { PLN: { ret: 0 } } } as unknown as LiveView);
  await expect.poll(() => cue?.ret).toBe(0);
  expect(face.mode()).toBe('rain');
});

// @vitest-environment happy-dom
import { expect, it } from 'vitest';
import { skin } from '../../app/look/skins';
import type { LiveView } from '../../diary/types';
import { QZ } from '../../foundation/qz';
import { noteToasts } from '../../foundation/ui/toasts-fixture';
import { createTheme, type Script } from './theme';
import type { MoodPainter } from './painter';

it('says nothing of the day over the set-up', () => {
  const names = { gold: '', sun: '', clouds: '', rain: '', storm: '' } as Script<object, MoodPainter>['NAMES'];
  const { face } = createTheme({
    skin: skin().id,
    key: 'fb',
    defaults: {},
    NAMES: names,
    DESC: names,
    toasts: { gold: 'rally', storm: 'crash', ms: 1 },
    marks: () => ({}),
  });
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

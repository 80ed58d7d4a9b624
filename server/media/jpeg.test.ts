import { expect, test } from 'vitest';
import { parseJpeg } from './jpeg';

const frame = (side: string, marker = 'ffc0'): string => `${marker}001108${side}${side}03012200021101031101`;
const [SMALL, HUGE] = [frame('0028'), frame('4000')];
const [NOTE, SCAN] = ['ffe000040000', 'ffda000c03010002110311003f00'];

const read = (...parts: string[]) => parseJpeg(Buffer.from(`ffd8${parts.join('')}ffd9`, 'hex').toString('base64'));

test('the size is read from the first frame, and not from a thumbnail before it', () => {
  expect(read(NOTE, `ffe10015${HUGE}`, frame('0640', 'ffc2'))).toMatchObject({ w: 1600, h: 1600 });
  expect(read(SMALL, SCAN.repeat(100))).toMatchObject({ w: 40, h: 40 });
});

test.each([
  ['a small frame among the pixels of a huge one', [HUGE, SCAN, SMALL]],
  ['a small frame after a huge one of a rare kind', [NOTE, frame('4000', 'ffc9'), SMALL]],
  ['a huge frame inside what passes for a length', [NOTE, `ffd00015${HUGE}`, SMALL]],
  ['a note of no length', ['ffe00000', SMALL]],
  ['a small frame with more scans than a browser draws in a moment', [SMALL, SCAN.repeat(101)]],
  ['a frame that is cut short', [NOTE, 'ffc00011']],
])('%s is refused', (_, parts) => {
  expect(() => read(...parts)).toThrow('A picture is a JPEG');
});

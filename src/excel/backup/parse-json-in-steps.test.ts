import { expect, it } from 'vitest';
import { utf8Encode } from '../../foundation/bytes';
import { runSynchronously, type SliceableWork } from '../../foundation/time/time-slicing';
import { parseJsonInSteps } from './parse-json-in-steps';

const read = (text: string): unknown => runSynchronously(parseJsonInSteps(utf8Encode(text)));

function steps(work: SliceableWork<unknown>): number {
  let count = 1;
  while (!work.next().done) count++;
  return count;
}

it('parsing in steps gives the same result as JSON.parse', () => {
  const odd = { '],[': 'C:\\', 'ключ"': ['\\"', '}{', [], {}, null], at: [[1], [2, [3]]] };
  const many = Array.from({ length: 40 }, (_, i) => ({ i, odd, note: 'нота, "['.repeat(12_000) }));
  for (const whole of [
    { ops: many, none: [], odd, n: -1.5, portfolios: [odd, ...many] },
    odd,
    [many, 1, [odd]],
    [],
    7,
  ]) {
    for (const text of [JSON.stringify(whole), `\uFEFF ${JSON.stringify(whole, null, 1)}\n`])
      expect(read(text)).toEqual(whole);
  }
  expect(steps(parseJsonInSteps(utf8Encode(JSON.stringify({ ops: many }))))).toBeGreaterThan(8);
});

it.each(['', '{"a":[1,2', '{"a":[1 2]}', '{"a":[1,,2]}', '{"a":[1}]', '{"a":["]}', 'no'])(
  'parsing fails with a SyntaxError on %j',
  (text) => expect(() => read(text)).toThrow(SyntaxError),
);

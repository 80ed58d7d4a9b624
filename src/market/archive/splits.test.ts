import { expect, it } from 'vitest';
import { isSplitNotSpinOff } from './splits';

it.each([
  [
    'companies divide their shares by, or join them, or pay a dividend in them',
    '2:1 3:1 4:1 7:1 10:1 15:1 20:1 50:1 100:1 3:2 5:4 4:3 7:5 5:2 6:5 1:2 1:15 1:25 1:35 1:100 1:1500 2:3 6:11 15:19 19:25 45:47 ' +
      '21:20 11:10 41:40 51:50 103:100 107:100 1333333:1000000',
    true,
  ],
  [
    'past prices are divided by alone, since another company was handed out',
    '1253:1000 1281:1000 1128:1000 1196:1000 1319:1000 1048:1000 1054:1000 1061:1000 2376:1000 1230:1000 955:1000 10000:9607 10000:4798',
    false,
  ],
])('a ratio is recognised as one that %s', (_, ratios, expected) => {
  const told = ratios.split(' ').filter((ratio) => {
    const [many = 0, one = 1] = ratio.split(':').map(Number);
    return isSplitNotSpinOff([0, many / one]) === expected;
  });
  expect(told.join(' ')).toBe(ratios);
});

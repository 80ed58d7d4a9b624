import { expect, test } from 'vitest';
import { type KeyContext, getKeyboardShortcutAction } from './workspace-keys';

const PLAIN = { code: '', ctrlKey: false, metaKey: false, altKey: false, shiftKey: false, defaultPrevented: false };

test.each<[Partial<KeyboardEvent> & { key: string }, Partial<KeyContext>, string | null]>([
  [{ key: 'Tab', ctrlKey: true }, { overChart: false }, 'next'],
  [{ key: 'Tab', metaKey: true, shiftKey: true }, {}, 'previous'],
  [{ key: 'Tab', ctrlKey: true }, { hasTabs: false }, null],
  [{ key: 'ц', code: 'KeyW', ctrlKey: true }, {}, 'close'],
  [{ key: 'w', code: 'KeyW', ctrlKey: true }, { overChart: false }, null],
  // On a French keyboard the letter W is typed with the key `KeyZ`, and Z with `KeyW`.
  [{ key: 'W', code: 'KeyZ', ctrlKey: true }, {}, 'close'],
  [{ key: 'z', code: 'KeyW', ctrlKey: true }, {}, null],
  [{ key: 'Ж', shiftKey: true }, {}, 'search'],
  [{ key: '7' }, {}, 'search'],
  [{ key: 'b', defaultPrevented: true }, {}, null],
  [{ key: 'h', altKey: true }, {}, null],
  [{ key: 'F5' }, {}, null],
])('the key %j in the situation %j means %s', (key, scene, meaning) => {
  expect(getKeyboardShortcutAction({ ...PLAIN, ...key }, { hasTabs: true, overChart: true, ...scene })).toBe(meaning);
});

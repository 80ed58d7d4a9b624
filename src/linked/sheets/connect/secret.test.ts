import { expect, test } from 'vitest';
import { isLikelySecret } from './secret';

const HEX = 'a1'.repeat(32);
const words = (count: number): string => 'apple '.repeat(count);

test('private keys and seed phrases are distinguished from addresses', () => {
  const secrets = [HEX, ` 0x${HEX}\n`, `K${'x'.repeat(51)}`, `zprv${'A'.repeat(107)}`, words(12), words(24)];
  const others = [`0x${HEX.slice(0, 40)}`, `0:${HEX}`, `L${'x'.repeat(33)}`, words(11), `${words(11)}Apple`];
  expect(secrets.filter((text) => !isLikelySecret(text))).toEqual([]);
  expect(others.filter(isLikelySecret)).toEqual([]);
});

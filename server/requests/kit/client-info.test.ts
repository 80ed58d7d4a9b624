/*
 * Checks how much of an address each of the two functions keeps, and that different spellings of
 * one address give the same result.
 */
import { expect, test } from 'vitest';
import { getRequestRateLimitKey, getClientNetwork } from './client-info';

// In the fifth row `::` stands for one group, so place 3 is `tail[3 - 8 + 5]`: `0007`, written as
// 7.
test.each([
  ['10.0.0.1', '10.0.0.1', '10.0.0.1'],
  ['::ffff:10.0.0.1', '10.0.0.1', '10.0.0.1'],
  ['10.0.0.1:50123', '10.0.0.1', '10.0.0.1'],
  ['2001:db8:0:7::1', '2001:db8:0:7', '2001:db8:0'],
  ['2001:0db8::0007:a:b:c:d', '2001:db8:0:7', '2001:db8:0'],
  ['::1', '0:0:0:0', '0:0:0'],
])('a client at %s is counted as %s for requests per second, and as %s for all other limits', (ip, network, site) => {
  expect([getRequestRateLimitKey(ip), getClientNetwork(ip)]).toEqual([network, site]);
});

import { expect, it, vi } from 'vitest';
import { store } from '../../../foundation/store';
import { ex } from '../../../market/ex';
import { getBitcoinClosingPrices } from './bitcoin-closing-prices';

const settled = () => new Promise((done) => setTimeout(done));

it('closing prices are requested again after a failure, but only once for a day if the exchange has responded', async () => {
  vi.spyOn(store, 'loadAux').mockReturnValue({ '2020-01-02': 7000, '2010-01-01': 'damaged' });
  const written = vi.spyOn(store, 'saveAux').mockReturnValue(true);
  const ask = vi
    .spyOn(ex, 'klinesRange')
    .mockRejectedValueOnce(new Error('offline'))
    .mockResolvedValue([{ t: Date.UTC(2020, 0, 1), o: 1, h: 1, l: 1, c: 6900, v: 1 }]);
  const loaded = vi.fn<() => void>();
  const after = async (...days: string[]): Promise<number[]> => {
    for (const day of days) getBitcoinClosingPrices(day, loaded);
    await settled();
    return [ask.mock.calls.length, loaded.mock.calls.length];
  };

  expect(await after('2019-12-31')).toEqual([0, 0]);
  expect(await after('2015-01-01', '2015-01-01')).toEqual([1, 0]);
  expect(await after('2015-01-01')).toEqual([2, 1]);
  expect(await after('2015-01-01')).toEqual([2, 1]);
  expect(await after('2014-01-01')).toEqual([3, 1]);
  expect(written.mock.calls).toEqual([['qz-btc-1d', { '2020-01-01': 6900, '2020-01-02': 7000 }]]);
});

/** The diary, as far as the storage has to know it. */
import { QZ } from '../../foundation/qz';
import type { DiaryPort } from '../../foundation/storage/ports';
import { isRecord } from '../../foundation/untrusted';
import { get, set } from '../opening/open';
import { withoutDerivedData } from '../registry/filed-sum';
import { stamp } from '../registry/registry';
import { ownerOf, RATES_OF_NOW } from '../registry/owners';
import { openable } from '../sum/build';
import type { Diary } from '../types';
import { init } from './start';

export const diaryForStorage: DiaryPort = {
  get,
  followed: (doc) => void set(openable(doc)),
  filed: withoutDerivedData,
  stamp,
  opened: init,
  ownerOf,
  market: ({ live, settings }) => ({
    live,
    rates: Object.fromEntries(RATES_OF_NOW.map((key) => [key, settings[key]])),
  }),
  takeMarket(doc, { live, rates }: Partial<Record<string, unknown>>, at) {
    if (isRecord(live) && Number(live['ts']) > (doc.live?.ts ?? 0)) doc.live = live as unknown as Diary['live'];
    if (isRecord(rates) && at > doc.updatedAt) Object.assign(doc.settings, rates);
  },
  changed: () => QZ.cloud?.changed(),
};

/** The community page, the panel beside a chart, and a function that opens a thread. */
import { views } from '../app/views';
import { QZ } from '../foundation/qz';
import { refreshAccountBar, destroy, render, sub } from './feed/page';
import { mountPanel } from './feed/panel';
import { aboutCoin } from './rules/about-coin';
import type { FeedKind, FeedItem } from './rules/records';
import { thread } from './thread/thread';

export const voice = {
  render,
  update(): void {},
  destroy,
  // The page shows no logos of coins, so it needn't be drawn again when one has loaded.
  findsLogos: true,
  panel: mountPanel,
  about: aboutCoin,
  open(item: FeedItem, feed?: FeedKind): void {
    if (item?.id) thread({ ...item, feed: item.feed ?? feed ?? sub() });
  },
};

views['voice'] = voice;
QZ.on('server:account', refreshAccountBar);

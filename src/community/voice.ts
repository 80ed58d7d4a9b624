/** The community's page, its panel beside a chart, and the way into a thread from elsewhere. */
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
  // It shows no coin's logo: none needs a redraw.
  findsLogos: true,
  panel: mountPanel,
  about: aboutCoin,
  open(item: FeedItem, feed?: FeedKind): void {
    if (item?.id) thread({ ...item, feed: item.feed ?? feed ?? sub() });
  },
};

views['voice'] = voice;
QZ.on('server:account', refreshAccountBar);

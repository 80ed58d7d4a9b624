/**
 * The community page, the panel beside a chart, and a function that opens a thread.
 *
 * `compose/` publishes a post, and `feed/feed-list.ts` adds it to every list of its feed. If the response is lost,
 * `kit/text-submission.ts` finds out whether the post was published. `cards/post-registry.ts` keeps one object for each
 * post, which all lists and the thread share. `feed/virtual-post-list.ts` draws only the cards near the visible part of
 * a list.
 */
import { views } from '../app/views';
import { on } from '../foundation/bus';
import { redrawAccountBar, destroyFeedPage, renderFeedPage, getActiveFeed } from './feed/feed-page';
import { mountFeedPanel } from './feed/feed-panel';
import { isAboutCoin } from './rules/coin-search-terms';
import type { FeedKind, FeedItem } from './rules/records';
import { openThreadSheet } from './thread/thread';

export const voice = {
  render: renderFeedPage,
  update(): void {},
  destroy: destroyFeedPage,
  // The page shows no logos of coins, so it needn't be drawn again when one has loaded.
  findsLogos: true,
  panel: mountFeedPanel,
  about: isAboutCoin,
  open(item: FeedItem, feed?: FeedKind): void {
    if (item?.id) openThreadSheet({ ...item, feed: item.feed ?? feed ?? getActiveFeed() });
  },
};

views['voice'] = voice;
on('server:account', redrawAccountBar);

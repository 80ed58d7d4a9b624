/** The community page with its three sections, each of which is a feed. */
import { openSupportForm } from '../../account/outbox/support-form';
import { server } from '../../account/server';
import { openAccountPageOrSignIn } from '../../account/sheets/sign-in';
import { saveDiaryLater } from '../../app/save';
import { engine } from '../../diary/engine';
import { i18n } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { html, type Markup, type MarkupPart, setInnerHtml } from '../../foundation/text/markup';
import { preserveFocus } from '../../foundation/ui/focus';
import { delegateClicks } from '../../foundation/ui/click-delegation';
import { createPostCardClickHandlers } from '../cards/click-handlers';
import { runWhenUserHasName, openPostComposer } from '../compose/composer';
import { type PageInstance, PageStateCache } from '../kit/persistent-view';
import { retryAfterReconnect } from '../../foundation/network/retry-after-reconnect';
import type { FeedKind } from '../rules/records';
import { openThreadSheet } from '../thread/thread';
import { renderFeedError, FeedList, prependPublishedPost } from './feed-list';
import {
  renderFilteredEmptyFeed,
  renderNewsFilter,
  renderAccountBar,
  renderComingSoonFeed,
  renderFeedHeader,
} from './page-markup';
import { parseFeedKind, renderFeedTabs } from './sections';
import { $, setHtml, vibrate } from '../../foundation/ui/elements';
import { shimmerPlaceholders } from '../../foundation/ui/motion/shimmer';

interface FeedChoice {
  feed: FeedKind;
  /** "all" or "important" for the news, and null for the other feeds. */
  filter: string | null;
}

const instanceCache = new PageStateCache(1);
let pageHost: HTMLElement | null = null;
/**
 * The section and news filter shown in this browser tab, or null before the page is first shown. Other tabs can show
 * another section, although all tabs share the settings.
 */
let currentChoice: FeedChoice | null = null;
let activeList: FeedList | null = null;

function readStoredChoice(): FeedChoice {
  const { voiceTab, newsFilter } = engine.get()?.settings ?? {};
  const feed = parseFeedKind(voiceTab);
  return { feed, filter: feed !== 'news' ? null : newsFilter === 'important' ? 'important' : 'all' };
}

export const getActiveFeed = (): FeedKind => (currentChoice ?? readStoredChoice()).feed;

function drawPage(host: HTMLElement, feed: FeedKind, body: Markup): void {
  const refocus = preserveFocus('.v-page');
  setInnerHtml(
    host,
    html`<div class="v-page"><div class="win page-tabs"><div class="card">${renderFeedTabs(feed, 'vtab')}</div></div>${body}</div>`,
  );
  refocus();
}

function renderMain(rows: MarkupPart): Markup {
  return html`<div class="win v-main"><div class="card v-list">${rows}</div></div>`;
}

function createPageInstance({ feed, filter }: FeedChoice): PageInstance<HTMLElement> {
  const feedList = new FeedList(feed, {
    fetchPage: (cursor) => server.feed(feed, cursor, filter),
    emptyState: renderFilteredEmptyFeed(feed, filter),
    onFirstPageError(error) {
      if (!pageHost || activeList !== feedList) return;
      drawPage(pageHost, feed, renderMain(renderFeedError(error, 'vretry')));
      retryAfterReconnect(() => pageHost !== null && activeList === feedList && feedList.hasFailed, reloadFeed);
    },
  });
  // The server's features are loaded in advance, because the composer's limits depend on them.
  void server.features();
  return {
    draw(host) {
      activeList = feedList;
      drawPage(
        host,
        feed,
        html`${renderFeedHeader(feed)}${renderMain([filter && renderNewsFilter(filter), html`<div data-vlist></div>`])}`,
      );
      $('[data-vlist]', host)?.append(feedList.element);
      feedList.attachTo(host);
      shimmerPlaceholders();
    },
    onLeave: () => feedList.detach(),
    onEnd: () => feedList.destroy(),
  };
}

/** With `isReload`, the feed is loaded again from its first page. */
function draw(isReload = false): void {
  if (!pageHost) return;
  const choice = (currentChoice ??= readStoredChoice());
  if (!server.enabled()) return drawPage(pageHost, choice.feed, renderComingSoonFeed(choice.feed));
  const subject = [choice.feed, choice.filter, server.user()?.id, i18n.wording].join(' ');
  instanceCache.enter(pageHost, subject, () => createPageInstance(choice), isReload);
}

const reloadFeed = (): void => draw(true);

function changeSetting(setting: 'voiceTab' | 'newsFilter', value: string): void {
  const settings = engine.get()?.settings;
  if (!settings) return;
  vibrate();
  settings[setting] = value;
  saveDiaryLater();
  currentChoice = readStoredChoice();
  reloadFeed();
}

const onClick = delegateClicks({
  vtab: (feed) => changeSetting('voiceTab', feed),
  videa: () => openSupportForm('idea'),
  vretry: reloadFeed,
  vnewest: reloadFeed,
  vacc: () => openAccountPageOrSignIn(),
  vcompose() {
    const feed = getActiveFeed();
    runWhenUserHasName(() => openPostComposer(feed, { onPublished: (item) => prependPublishedPost(item, feed) }));
  },
  vprofile: () => QZ.profile?.mine(),
  vmorepage: () => activeList?.loadMore(),
  vnf: (filter) => filter !== currentChoice?.filter && changeSetting('newsFilter', filter),
  ...createPostCardClickHandlers(openThreadSheet),
});

export function renderFeedPage(host: HTMLElement): void {
  pageHost = host;
  host.addEventListener('click', onClick);
  draw();
}

export function destroyFeedPage(): void {
  pageHost = null;
  instanceCache.leave();
}

/** Shows the user's new name or photo at the top of the community page, without loading the feed again. */
export function redrawAccountBar(): void {
  if (pageHost && server.signedIn()) setHtml($('[data-vprofile]', pageHost), renderAccountBar());
}

/** The community page with its three sections, each of which is a feed. */
import { server } from '../../account/server';
import { save } from '../../app/save';
import { engine } from '../../diary/engine';
import { i18n } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { html, type Markup, type MarkupPart, setInnerHtml } from '../../foundation/text/markup';
import { preserveFocus } from '../../foundation/ui/focus';
import { delegateClicks } from '../../foundation/ui/click-delegation';
import { createCardClickHandlers } from '../cards/click-handlers';
import { runWithAuthorName, compose } from '../compose/composer';
import { type PageVisit, VisitCache } from '../kit/persistent-view';
import type { FeedKind } from '../rules/records';
import { thread } from '../thread/thread';
import { failureHtml, FeedList, prependPublishedPost } from './list';
import { renderFilteredEmptyFeed, renderFeedFilter, meBar, soon, top } from './page-markup';
import { parseFeed, tabs } from './sections';
import { $, setHtml, haptic } from '../../foundation/ui/elements';
import { skLive } from '../../foundation/ui/motion/shimmer';

interface Shown {
  feed: FeedKind;
  /** "all" or "important" for the news, and null for the other feeds. */
  filter: string | null;
}

const visits = new VisitCache(1);
let root: HTMLElement | null = null;
/** The section shown in this browser tab. Other tabs can show another section, although all tabs share the settings. */
let chosen: Shown | null = null;
let list: FeedList | null = null;

function stored(): Shown {
  const { voiceTab, newsFilter } = engine.get()?.settings ?? {};
  const feed = parseFeed(voiceTab);
  return { feed, filter: feed !== 'news' ? null : newsFilter === 'important' ? 'important' : 'all' };
}

export const sub = (): FeedKind => (chosen ?? stored()).feed;

function write(host: HTMLElement, feed: FeedKind, body: Markup): void {
  const refocus = preserveFocus('.v-page');
  setInnerHtml(
    host,
    html`<div class="v-page"><div class="win page-tabs"><div class="card">${tabs(feed, 'vtab')}</div></div>${body}</div>`,
  );
  refocus();
}

function main(rows: MarkupPart): Markup {
  return html`<div class="win v-main"><div class="card v-list">${rows}</div></div>`;
}

function begin({ feed, filter }: Shown): PageVisit<HTMLElement> {
  const feedList = new FeedList(feed, {
    ask: (cursor) => server.feed(feed, cursor, filter),
    empty: renderFilteredEmptyFeed(feed, filter),
    failed: (error) => root && list === feedList && write(root, feed, main(failureHtml(error, 'vretry'))),
  });
  // The composer's limits depend on the server's features.
  void server.features();
  return {
    draw(host) {
      list = feedList;
      write(host, feed, html`${top(feed)}${main([filter && renderFeedFilter(filter), html`<div data-vlist></div>`])}`);
      $('[data-vlist]', host)?.append(feedList.element);
      feedList.draw(host);
      skLive();
    },
    left: () => feedList.left(),
    ended: () => feedList.ended(),
  };
}

/** With `isReload`, the feed is loaded again from its first page. */
function draw(isReload = false): void {
  if (!root) return;
  const choice = (chosen ??= stored());
  if (!server.enabled()) return write(root, choice.feed, soon(choice.feed));
  const subject = [choice.feed, choice.filter, server.user()?.id, i18n.wording].join(' ');
  visits.enter(root, subject, () => begin(choice), isReload);
}

const startOver = (): void => draw(true);

function choose(setting: 'voiceTab' | 'newsFilter', value: string): void {
  const settings = engine.get()?.settings;
  if (!settings) return;
  haptic();
  settings[setting] = value;
  save();
  chosen = stored();
  startOver();
}

const onClick = delegateClicks({
  vtab: (feed) => choose('voiceTab', feed),
  videa: () => QZ.forms?.supportForm?.('idea'),
  vretry: startOver,
  vnewest: startOver,
  vacc: () => QZ.forms?.accountSheet?.(),
  vcompose() {
    const feed = sub();
    runWithAuthorName(() => compose(feed, { published: (item) => prependPublishedPost(item, feed) }));
  },
  vprofile: () => QZ.profile?.mine(),
  vmorepage: () => list?.more(),
  vnf: (filter) => filter !== chosen?.filter && choose('newsFilter', filter),
  ...createCardClickHandlers(thread),
});

export function render(host: HTMLElement): void {
  root = host;
  host.addEventListener('click', onClick);
  draw();
}

export function destroy(): void {
  root = null;
  visits.leave();
}

/** Shows a new name or photo without loading the feed again. */
export function refreshAccountBar(): void {
  if (root && server.signedIn()) setHtml($('[data-vprofile]', root), meBar());
}

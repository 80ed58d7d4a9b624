/** The community's page: three sections, each a feed. */
import { server } from '../../account/server';
import { save } from '../../app/save';
import { engine } from '../../diary/engine';
import { QZ } from '../../foundation/qz';
import { html, type Markup, put } from '../../foundation/text/markup';
import { keepFocus } from '../../foundation/ui/focus';
import { pressesOf } from '../../foundation/ui/presses';
import { skeleton } from '../cards/card';
import { cardPresses } from '../cards/presses';
import { asWriter, compose } from '../compose/composer';
import type { Feed } from '../rules/records';
import { thread } from '../thread/thread';
import { failureHtml, FeedList, showPublished } from './list';
import { emptyFeed, filterRow, meBar, soon, top } from './page-markup';
import { sectionOf, tabs } from './sections';
import { $, setHtml, haptic } from '../../foundation/ui/elements';
import { skLive } from '../../foundation/ui/motion/shimmer';

let root: HTMLElement | null = null;
let list: FeedList | null = null;

export const sub = (): Feed => sectionOf(engine.get()?.settings.voiceTab);
const newsFilter = (): string => (engine.get()?.settings.newsFilter === 'important' ? 'important' : 'all');

function write(host: HTMLElement, feed: Feed, body: Markup): void {
  const refocus = keepFocus('.v-page');
  put(
    host,
    html`<div class="v-page"><div class="win page-tabs"><div class="card">${tabs(feed, 'vtab')}</div></div>${body}</div>`,
  );
  refocus();
}

/** Paging starts over. */
function draw(): void {
  const host = root;
  const feed = sub();
  list?.destroy();
  list = null;
  if (!host) return;
  if (!server.enabled()) return write(host, feed, soon(feed));

  const filter = feed === 'news' ? newsFilter() : null;
  const waiting = html`<div data-vlist><div class="v-note">${skeleton(3)}</div></div>`;
  write(
    host,
    feed,
    html`${top(feed)}<div class="win v-main"><div class="card v-list">${filter && filterRow(filter)}${waiting}</div></div>`,
  );
  skLive();
  // The composer's form depends on them.
  void server.features();
  list = new FeedList($('[data-vlist]', host) ?? host, feed, {
    ask: (cursor) => server.feed(feed, cursor, filter),
    empty: emptyFeed(feed, filter),
    failed: (error) => write(host, feed, soon(feed, failureHtml(error, 'vretry'))),
  });
}

function choose(setting: 'voiceTab' | 'newsFilter', value: string): void {
  const settings = engine.get()?.settings;
  if (!settings) return;
  haptic();
  settings[setting] = value;
  save();
  draw();
}

const onClick = pressesOf({
  vtab: (feed) => choose('voiceTab', feed),
  videa: () => QZ.forms?.supportForm?.('idea'),
  vretry: draw,
  vacc: () => QZ.forms?.accountSheet?.(),
  vcompose() {
    const feed = sub();
    asWriter(() => compose(feed, { published: (item) => showPublished(item, feed) }));
  },
  vprofile: () => QZ.profile?.mine(),
  vmorepage: () => list?.more(),
  vnf: (filter) => filter !== newsFilter() && choose('newsFilter', filter),
  ...cardPresses(thread),
});

export function render(host: HTMLElement): void {
  root = host;
  host.addEventListener('click', onClick);
  draw();
}

export function destroy(): void {
  root = null;
  draw();
}

/** A new name or photo shows without loading the list again. */
export function accountChanged(): void {
  if (root && server.signedIn()) setHtml($('[data-vprofile]', root), meBar());
}

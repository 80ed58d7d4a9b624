/**
 * The main thread's time to load another page of a feed, and its time per second while the feed is open and idle. Both
 * are measured with 500 cards and compared with 20 cards.
 */
import type { Page } from 'playwright-core';
import type { FeedItem } from '../../src/community/rules/records';
import type { Namespace } from '../../src/foundation/qz';
import { reportTimes } from '../measure';
import { runInBuiltPage } from '../built-page';

declare const QZ: Required<Namespace>;

const PAGE = 20;
const MANY = 500;
const RUNS = 7;
const TIMES_AT_MOST = 2;

/** Creates a post whose author has an animated name and avatar. */
function createPost(n: number): FeedItem {
  return {
    id: String(n),
    author: `Member${n}`,
    authorId: `m${n}`,
    badge: 'rocket',
    glow: 'aurora',
    at: new Date(Date.now() - n * 60_000).toISOString(),
    title: `Post ${n}`,
    text: 'The same amount every Friday, whatever the chart said. '.repeat(1 + (n % 5)),
    symbols: ['BTC', 'ETH'],
    reactions: { up: 5, fire: 3, bull: 1 },
    comments: n % 7,
  };
}

/** Clicks the button for more posts and scrolls to the last new card. */
function loadNextPage(page: Page): Promise<void> {
  return page.evaluate(async () => {
    const button = document.querySelector<HTMLElement>('[data-vmorepage]');
    await new Promise((grown) => {
      new MutationObserver(grown).observe(button?.previousElementSibling ?? document, { childList: true });
      button?.click();
    });
    for (let frame = 0; frame < 3; frame++) {
      await new Promise(requestAnimationFrame);
      button?.scrollIntoView({ block: 'end' });
    }
  });
}

await runInBuiltPage(async (open) => {
  const page = await open();
  await page.waitForSelector('#splash', { state: 'detached' });
  await page.route(/\/voice\/community/, (route) => {
    const from = Number(new URL(route.request().url()).searchParams.get('cursor'));
    const items = Array.from({ length: PAGE }, (_, i) => createPost(from + i));
    return route.fulfill({ json: { items, next: String(from + PAGE) } });
  });
  // The standard theme is selected, because the frames of an animated theme would hide the cards' own cost.
  await page.evaluate(() => (QZ.app.setSkin('standard'), QZ.app.go('voice')));
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  const worked = async (): Promise<number> => {
    const { metrics } = await session.send('Performance.getMetrics');
    return 1000 * (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? NaN);
  };

  async function costs(job: () => Promise<unknown>, prepare?: () => Promise<unknown>): Promise<number[]> {
    const times: number[] = [];
    for (let run = 0; run < RUNS; run++) {
      await prepare?.();
      const before = await worked();
      await job();
      times.push((await worked()) - before);
    }
    return times;
  }

  const idle = (): Promise<void> => page.waitForTimeout(1000);
  const anew = async (): Promise<void> => {
    await page.click('[data-vtab="community"]');
    await page.locator('[data-vmorepage]').scrollIntoViewIfNeeded();
  };
  const pageOfFew = reportTimes(
    `feed: a further page, ${PAGE} cards held`,
    await costs(() => loadNextPage(page), anew),
  );
  await anew();
  const idleOfFew = reportTimes(`feed: an idle second, ${PAGE} cards held`, await costs(idle));
  for (let held = PAGE; held < MANY; held += PAGE) await loadNextPage(page);
  reportTimes(`feed: an idle second, ${MANY} cards held`, await costs(idle), { limitHere: idleOfFew * TIMES_AT_MOST });
  reportTimes(`feed: a further page, ${MANY} cards held`, await costs(() => loadNextPage(page)), {
    limitHere: pageOfFew * TIMES_AT_MOST,
  });
});

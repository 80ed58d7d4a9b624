/**
 * The sample posts and articles of a server with the simulated market. Their titles and authors' names say that they
 * are samples.
 */
import type { FeedKind, ReactionKind } from '../../../src/account/client/community-kinds';

/**
 * The key of each entry becomes the nick and, in lower case, the start of the account's e-mail
 * address. The other fields go to the profile as they are, so `tickers` is JSON text and not an
 * array. `badge` and `glow` can be left out, as the last entry does.
 */
export const SAMPLE_PEOPLE = {
  Sample_Anna: {
    about: 'A sample profile. I buy a little every Friday and look at the chart once a week.',
    tickers: '["BTC","ETH","GOLD"]',
    badge: 'sprout',
    glow: 'aurora',
  },
  Sample_Mark: {
    about: 'A sample profile. Shares first, coins for the rest.',
    tickers: '["AAPL","NVDA","SOL"]',
    badge: 'owl',
    glow: 'gold',
  },
  Пример_Ольга: { about: 'Это пример профиля. Записываю каждую сделку с первого дня.', tickers: '["BTC","TON"]' },
};

/**
 * Taken from the keys above, so a misspelt author in a post, reply or reaction doesn't compile.
 * Renaming a person means changing every place that uses the name, including the author of the
 * articles.
 */
export type SampleName = keyof typeof SAMPLE_PEOPLE;

/**
 * Describes a post before it has an id. `addPosts` replaces names with account ids and `hoursAgo`
 * with a time, while feed, title, text and symbols are passed on as written.
 */
interface SamplePost {
  /**
   * The value `news` also makes `addPosts` attach the sample news source. Posts in other feeds
   * have no source.
   */
  feed: FeedKind;
  by: SampleName;
  /**
   * Counted back from the moment the samples are added, so they look recent whenever a server is
   * set up. Each reply is dated 25 minutes after the entry before it, so a post with two replies
   * must be at least 50 minutes old, or the last reply would lie in the future.
   */
  hoursAgo: number;
  title: string;
  text: string;
  symbols?: string[];
  /**
   * Isn't stored along with the post: `addPosts` sets it as a flag afterwards, once the post has
   * an id.
   */
  important?: boolean;
  /**
   * Pairs of the person who reacts and the kind of reaction. They apply to the post only, as
   * replies get none.
   */
  reactions?: [SampleName, ReactionKind][];
  /** The author and text of each reply to the post. From the second one on, each answers the reply before it. */
  replies?: [SampleName, string][];
}

/** The posts, oldest first. */
export const SAMPLE_POSTS: readonly SamplePost[] = [
  {
    feed: 'news',
    by: 'Sample_Anna',
    hoursAgo: 52,
    title: 'Sample: fees on Ethereum fall to the lowest of the year',
    text: 'A plain transfer cost less than a cent all week, as more trading moved to second layers.\n\nThis item is made up, like the market on this server. Real news is written by its admins.',
    symbols: ['ETH'],
    reactions: [['Sample_Mark', 'wow']],
  },
  {
    feed: 'community',
    by: 'Пример_Ольга',
    hoursAgo: 40,
    title: 'Пример: чему меня научил год дневника',
    text: 'Почти весь результат дали три спокойные покупки биткоина. Остальные сорок сделок вместе принесли одни комиссии.\n\nТеперь перед каждой сделкой пишу заметку: зачем она и когда я выйду.',
    symbols: ['BTC'],
    reactions: [
      ['Sample_Anna', 'like'],
      ['Sample_Mark', 'up'],
    ],
  },
  {
    feed: 'ideas',
    by: 'Sample_Mark',
    hoursAgo: 30,
    title: 'Sample: rebalance by bands, not by the calendar',
    text: 'Leave the portfolio alone until a category is five points away from its plan. That makes fewer trades than a monthly round, and every one of them has a reason.',
    reactions: [
      ['Sample_Anna', 'fire'],
      ['Пример_Ольга', 'fire'],
    ],
    replies: [['Sample_Anna', 'I send new money to whatever lags, so I hardly ever have to sell.']],
  },
  {
    feed: 'news',
    by: 'Sample_Anna',
    hoursAgo: 20,
    title: 'Sample: Bitcoin funds take in money for a fifth week',
    text: 'Inflows slowed towards Friday but stayed above zero, and the largest fund took about half of them.\n\nThis item is made up, like the market on this server. It shows how important news look.',
    symbols: ['BTC'],
    important: true,
    reactions: [
      ['Sample_Mark', 'bull'],
      ['Пример_Ольга', 'rocket'],
    ],
    replies: [['Sample_Mark', 'Five weeks is a streak, not yet a trend.']],
  },
  {
    feed: 'ideas',
    by: 'Sample_Anna',
    hoursAgo: 9,
    title: 'Sample: a tenth in gold for a year',
    text: 'Move a tenth of the portfolio into gold and compare the deepest drawdown twelve months from now. The aim is calmer nights, not a higher return.',
    reactions: [['Sample_Mark', 'up']],
  },
  {
    feed: 'community',
    by: 'Sample_Anna',
    hoursAgo: 3,
    title: 'Sample: fifty Fridays of buying',
    text: 'The same amount of BTC and ETH every Friday, whatever the chart said. The purchases that felt worst turned out best.\n\nHow do you decide when to buy?',
    symbols: ['BTC', 'ETH'],
    reactions: [
      ['Sample_Mark', 'rocket'],
      ['Пример_Ольга', 'like'],
    ],
    replies: [
      ['Sample_Mark', 'Once a month, on pay day. Did you ever skip a week?'],
      ['Sample_Anna', 'Twice, both times out of fear. I regret both.'],
    ],
  },
];

/**
 * Both articles get the same author, the status `published` and no cover when they are added, so
 * these fields are missing here. The list has no declared type, and its entries are checked only
 * where they are passed to the article store. Bodies are template literals, in which line breaks
 * count and backticks need a backslash. Lines of a body must therefore start at the margin, as
 * indentation would become part of the text.
 */
export const SAMPLE_ARTICLES = [
  {
    title: 'Sample: why a deposit is not a profit',
    summary: 'A portfolio can grow while every asset in it falls. How to tell new money from a return.',
    tags: ['sample', 'returns'],
    pinned: false,
    body: `You begin the month with 1,000 dollars, add 500, and end it with 1,450. The portfolio grew by 45 %, and you **lost** 50 dollars.

# Take the flows out

Profit is \`value now - value then - deposits + withdrawals\`. A diary that knows every deposit does this for each day.

> A figure that rises when you add money measures your saving, not your investing.`,
  },
  {
    title: 'Sample: your first week with a diary',
    summary:
      'Three habits that take a minute a day. This article is a sample: real ones are written by the admins of this server.',
    tags: ['sample', 'basics'],
    pinned: true,
    body: `A diary is worth as much as it is complete. These habits keep it so.

# Three habits

1. Enter an operation **on the day it happens**, with its fee.
2. Add a note that says *why*. In a year it will tell you more than the price.
3. Compare the portfolio with its plan once a week, and not more often.

## What can wait

- Categories: two or three are enough to begin with.
- Old history: start with what you hold today.

---

> The best diary is the one that you still keep a year later.`,
  },
];

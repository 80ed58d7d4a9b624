/** The kinds of feeds and reactions, named as in the server's API. */
export const FEED_KINDS = ['news', 'community', 'ideas'] as const;
export const REACTIONS = [
  ['up', '👍'],
  ['down', '👎'],
  ['like', '❤️'],
  ['fire', '🔥'],
  ['laugh', '😂'],
  ['wow', '😮'],
  ['sad', '😢'],
  ['rocket', '🚀'],
  ['poop', '💩'],
  ['clown', '🤡'],
  ['bull', '🐂'],
  ['bear', '🐻'],
] as const;

export type FeedKind = (typeof FEED_KINDS)[number];
export type ReactionKind = (typeof REACTIONS)[number][0];

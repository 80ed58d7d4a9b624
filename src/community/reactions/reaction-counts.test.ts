/*
 * Checks which reactions `sortReactionsByCount` keeps and in what order, and which counts
 * `predictReactions` expects after a click.
 */
import { expect, test } from 'vitest';
import { sortReactionsByCount, predictReactions } from './reaction-counts';

test('reactions are sorted by count, then in the order of their kinds; unknown kinds and zero counts are left out', () => {
  // `fire` precedes `up` here, so the tie at 3 shows that the order of the kinds decides, not that
  // of the record.
  const kinds = sortReactionsByCount({ reactions: { fire: 3, up: 3, bear: 5, sad: 0, constructor: 9 } });
  expect(kinds.map(([kind]) => kind)).toEqual(['bear', 'up', 'fire']);
});

// In the third case `up` falls from 0 to −1 and is dropped, as only counts above zero are kept.
test.each([
  ['a first one', {}, true, { reactions: { fire: 1 }, my: ['fire'] }],
  [
    'in the place of another',
    { reactions: { up: 2, fire: 1 }, my: ['up'] },
    true,
    { reactions: { up: 1, fire: 2 }, my: ['fire'] },
  ],
  ['in the place of one that has no count', { my: ['up'] }, true, { reactions: { fire: 1 }, my: ['fire'] }],
  ['the last one withdrawn', { reactions: { fire: 1 }, my: ['fire'] }, false, { reactions: {}, my: [] }],
])('a click on a reaction changes a copy of the counts before the server responds: %s', (_, now, on, after) => {
  const before = structuredClone(now);
  expect(predictReactions(now, 'fire', on)).toEqual(after);
  // The original counts must not change, because they are shown again if the server refuses the reaction.
  expect(now).toEqual(before);
});

import type { CrossingMemory } from './types';

/** What the check remembers from one tick to the next. It is empty at every start. */
export const crossingMemory: CrossingMemory = { sides: new Map() };

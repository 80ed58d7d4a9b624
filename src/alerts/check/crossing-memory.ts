import type { CrossingMemory } from './types';

/**
 * On which side of each drawing's lines the price was at the last check. It isn't stored, so it is empty after every
 * start.
 */
export const crossingMemory: CrossingMemory = { sides: new Map() };

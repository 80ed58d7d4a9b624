import type { Memory } from './types';

/** What the check remembers from one tick to the next. It is empty at every start. */
export const memory: Memory = { sides: new Map() };

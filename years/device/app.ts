/**
 * What the simulation uses of the app: `main.ts` without its styles and screens, and functions that do what a user does
 * in it.
 */
import 'the-app';
export * from './hands';
export * from './forms';
export * from './screens';
export * from './copies';
export * from './splits';
export * from './waiting';
export * from './holdings';
export * from './money';

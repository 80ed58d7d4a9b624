/** The app as a device runs it: `main.ts` without its looks and screens, and what a person's hands do in it. */
import 'the-app';
export * from './hands';
export * from './forms';
export * from './screens';
export * from './copies';
export * from './splits';
export * from './waiting';
export * from './holdings';
export * from './money';

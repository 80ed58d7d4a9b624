/** The app's modules without its styles and screens. `bundle.ts` builds this module from `src/main.ts`. */
declare module 'the-app';

/** The app's modules without its looks: `bundle.ts` makes it of `src/main.ts`. */
declare module 'the-app';

/** `npm start`: installs and builds what is missing or outdated, then serves the app. */
import { installPackages } from './packages.mjs';

installPackages();
const { register } = await import('tsx/esm/api');
register();
const { buildPage } = await import('./build-page.ts');
await buildPage();
await import('../server/main.ts');

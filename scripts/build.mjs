/** `npm run build`: builds the page into `dist/`. */
import { installPackages } from './packages.mjs';

installPackages();
const { register } = await import('tsx/esm/api');
register();
const { buildPage } = await import('./build-page.ts');
await buildPage({ anew: true });

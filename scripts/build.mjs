/** `npm run build`: makes `dist/` anew. */
import { installPackages } from './packages.mjs';

installPackages();
const { register } = await import('tsx/esm/api');
register();
const { buildPage } = await import('./page.ts');
await buildPage({ anew: true });

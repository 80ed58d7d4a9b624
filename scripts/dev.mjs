/**
 * `npm run dev`: serves the page with Vite, which updates it after each change, and the server's API at the same
 * address.
 */
import { installPackages } from './packages.mjs';

installPackages();
const { register } = await import('tsx/esm/api');
register();
await import('./develop.ts');

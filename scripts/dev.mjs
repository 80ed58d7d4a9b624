/** `npm run dev`: the page as Vite serves it while one works on it, and the server's API, on one address. */
import { installPackages } from './packages.mjs';

installPackages();
const { register } = await import('tsx/esm/api');
register();
await import('./develop.ts');

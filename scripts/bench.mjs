/** `npm run bench`: runs the benchmarks. */
import { installPackages } from './packages.mjs';

installPackages();
const { register } = await import('tsx/esm/api');
register();
await import('./styles.mjs');
await import('../bench/run.ts');

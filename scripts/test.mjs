/** `npm test`: installs missing packages, then runs every check. */
import { installPackages } from './packages.mjs';

installPackages();
const { register } = await import('tsx/esm/api');
register();
await import('./checks.ts');

/**
 * Every run of the unit tests uses the same random cases, so that a new failure comes from a change of the code.
 * `SEED=2 npm run unit` uses other cases.
 */
import { configureGlobal } from 'fast-check';

configureGlobal({ seed: Number(process.env['SEED'] ?? 1) });

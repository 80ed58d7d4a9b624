/**
 * Every run of the unit tests makes up the same random cases, so that a red one is news of the code and not of the dice.
 * `SEED=2 npm run unit` tries others.
 */
import { configureGlobal } from 'fast-check';

configureGlobal({ seed: Number(process.env['SEED'] ?? 1) });

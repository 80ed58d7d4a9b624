import type { ServerClient } from './account/types';

/**
 * The directory: every module's name and where it lives. Types only.
 * A module is one object of operations, hung on `QZ` under its name.
 */
export interface Modules {
  // foundation
  // diary
  // market
  // app
  // charts
  // forms
  // views
  // account
  server: ServerClient;
}

import type { Diary } from './diary/types';
import type { i18n, T } from './foundation/i18n';
import type { util } from './foundation/util';
import type { ServerClient } from './account/types';
import type { AppShell } from './app/types';
import type { ex } from './market/ex';

/**
 * The directory: every module's name and where it lives. Types only.
 * A module is one object of operations, hung on `QZ` under its name.
 */
export interface Modules {
  // foundation
  T: typeof T;
  i18n: typeof i18n;
  util: typeof util;
  // diary
  engine: { get(): Diary | null };
  // market
  ex: typeof ex;
  // app
  app: AppShell;
  // charts
  // forms
  // views
  // account
  server: ServerClient;
}

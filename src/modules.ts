import type { Diary } from './diary/types';
import type { i18n, T } from './foundation/i18n';
import type { native } from './foundation/native';
import type { net } from './foundation/net';
import type { store } from './foundation/store';
import type { util } from './foundation/util';
import type { CloudCopy, ServerClient } from './account/types';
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
  native: typeof native;
  net: typeof net;
  store: typeof store;
  // diary
  engine: { get(): Diary | null };
  pf: { stamp(doc: Diary): void };
  // market
  ex: typeof ex;
  // app
  app: AppShell;
  // charts
  // forms
  // views
  // account
  server: ServerClient;
  cloud: CloudCopy;
}

import type { engine } from './diary/engine';
import type { i18n, T } from './foundation/i18n';
import type { coin, icon } from './foundation/icons';
import type { logos } from './foundation/logos';
import type { Markup } from './foundation/markup';
import type { native } from './foundation/native';
import type { net } from './foundation/net';
import type { store } from './foundation/store';
import type { ui } from './foundation/ui';
import type { util } from './foundation/util';
import type { CloudCopy, ServerClient } from './account/types';
import type * as app from './app/neighbours';
import type { AppShell } from './app/types';
import type { views } from './app/views';
import type { candles } from './market/candles';
import type { cb } from './market/cb';
import type { cbr } from './market/cbr';
import type { chartEvents } from './market/chartEvents';
import type { currency } from './market/currency';
import type { earn } from './market/earn';
import type { ex } from './market/ex';
import type { fx } from './market/fx';
import type { mexc } from './market/mexc';
import type { series } from './market/series';
import type { ticks } from './market/ticks';
import type { tv } from './market/tv';
import type { yahoo } from './market/yahoo';
import type { jvLogo, voiceMark } from './themes/logo';
import type { LOGO_THEMES } from './themes/logo-themes';
import type { LivingTheme } from './themes/types';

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
  logos: typeof logos;
  icon: typeof icon;
  coin: typeof coin;
  ui: typeof ui;
  // diary
  engine: typeof engine;
  pf: app.Portfolios;
  // market
  cbr: typeof cbr;
  cb: typeof cb;
  fx: typeof fx;
  earn: typeof earn;
  currency: typeof currency;
  ex: typeof ex;
  mexc: typeof mexc;
  ticks: typeof ticks;
  tv: typeof tv;
  yahoo: typeof yahoo;
  candles: typeof candles;
  chartEvents: typeof chartEvents;
  series: typeof series;
  // app
  app: AppShell;
  /** The screens by id; see `View`. */
  views: typeof views;
  // charts
  // forms
  forms: app.Forms;
  // views
  setup: app.Setup;
  tour: app.Tour;
  // alerts
  alerts: app.Alerts;
  // account
  server: ServerClient;
  cloud: CloudCopy;
  lock: app.Lock;
  // linked
  api: { start(): void };
  apiLinks: { start(): void; onResume(): void };
  // workspace
  term: app.Workspace;
  watchlist: { instruments(): { src: string; sym: string }[] };
  // settings
  cond: app.Conditions;
  notice: app.Notices;
  update: app.Updates;
  whatsNew: app.WhatsNew;
  // community
  profile: app.Profiles;
  // themes
  jvLogo: typeof jvLogo;
  voiceMark: typeof voiceMark;
  LOGO_THEMES: typeof LOGO_THEMES;
  wx: LivingTheme;
  snow: LivingTheme;
  spb: LivingTheme;
  fb: LivingTheme;
  bull: LivingTheme;
  ws: LivingTheme;
  seasonFx: LivingTheme;
  spbThumb: () => Markup;
  fbThumb: () => Markup;
  wsThumb: () => Markup;
}

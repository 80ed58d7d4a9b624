import type { OutboxMessage } from './account/outbox/outbox';
import type { BankRate, Day, LiveView } from './diary/types';
import type { TradeResult } from './linked/orders/trade-result';
import type { TradeRequest } from './linked/orders/trade';
import type { SyncResult } from './linked/sync/sync';
import type { SyncProgress } from './market/archive/sync';
import type { current } from './settings/notices/announcements';
import type { maintenance } from './settings/notices/maintenance';
import type { UpdateBuild } from './settings/update/versions';

/**
 * Everything that is announced, with what each handler is given. Types only; `foundation/bus.ts` carries it.
 * `void` carries nothing: whoever hears it looks for itself.
 */
export interface Events {
  // foundation
  'net:online': void;
  'net:offline': void;
  /** The device has moved to another network; the host's word for it. */
  'net:changed': string;
  /** The window was hidden, and shown again. */
  'win:pause': void;
  'win:resume': void;
  /** Another tab, or the cloud copy, has written this file. */
  'aux:changed': string;
  /** The open diary was changed from outside this page. */
  'diary:followed': void;
  /** A coin's picture was found, and any picture. */
  logos: void;
  'logos:quotes': void;
  // diary
  /** Another document is open, with its days made anew. */
  'db:rebuilt': void;
  /** The id of the portfolio that is open now. */
  'portfolio:changed': string;
  /** The id of one that was deleted on this device. */
  'portfolio:removed': string;
  // market
  candles: void;
  'candles:progress': SyncProgress;
  'series:hourly': void;
  /** This exchange refuses the device for a while. */
  'ex:blocked': string;
  // app
  /** The splash begins to fade. */
  'splash:end': void;
  /** The person, or the way back, went to a page. */
  'page:shown': void;
  /** Today's figures at the prices of now; null while the diary is empty. */
  live: LiveView | null;
  /** Rates and the prices beside the diary's own. */
  quotes: void;
  'data:changed': void;
  'days:closed': Day[];
  fx: { cur: string; best: BankRate };
  'fx:changed': void;
  /** What quotes are reckoned with has come: the base of a day, the official rate. "quotes" follows. */
  'quotes:heard': void;
  /** The person has put the list of quotes in order. */
  'quotes:edited': void;
  /** Closed days have other prices or rates. */
  'days:corrected': void;
  /** The portfolio is shown in another money. */
  'money:chosen': void;
  /** Another skin or language was chosen. */
  'look:changed': void;
  /** The code of the language that was chosen, and the time zone's change. */
  lang: string;
  tz: void;
  // charts
  /** The instrument whose drawings were changed. */
  'drawings:changed': string;
  // alerts
  'alerts:changed': void;
  // account
  /** Somebody signed in or out, or the account says something else of itself. */
  'server:account': void;
  /** The server has ended the session, and nobody here had asked for it. */
  'server:signed-out': void;
  /** Whether the server answers. */
  'server:conn': boolean;
  /** The code that a provider's link brought back. */
  'server:oauth': string;
  'server:sent': { message: OutboxMessage; answer: unknown };
  cloud: void;
  'lock:open': void;
  // linked
  'api:start': { history: boolean };
  'api:synced': SyncResult;
  'api:error': unknown;
  'api:traded': { t: TradeRequest; res: TradeResult };
  /** The exchanges whose keys the support has taken away. */
  'api:revoked': { ex: string[] };
  // workspace
  'term:shown': boolean;
  // settings
  /** What people may see has changed, and by what: the clock, an answer, the service's state, an event put away. */
  cond: { tick?: true; fetched?: true; service?: true; dismissed?: string };
  notice: { maintenance: ReturnType<typeof maintenance>; notice: ReturnType<typeof current> } | void;
  update: UpdateBuild | null;
  // themes
  /** A living theme's hour, weather or mood. */
  weather: void;
}

import type { OutboxMessage } from './account/outbox/outbox';
import type { BankRate, Day, LiveView } from './diary/types';
import type { TradeResult } from './linked/orders/trade-result';
import type { TradeRequest } from './linked/orders/trade';
import type { SyncResult } from './linked/sync/sync';
import type { SyncProgress } from './market/archive/sync';
import type { getCurrentAnnouncement } from './settings/notices/announcements';
import type { getCurrentMaintenance } from './settings/notices/maintenance';
import type { UpdateBuild } from './settings/update/versions';

declare module './foundation/bus' {
  /**
   * Every event of the app, with the value that its handlers receive. `foundation/bus.ts` has `emit` and `on`. An event
   * of type `void` carries no value: its handlers look up for themselves what has changed.
   */
  interface Events {
    // foundation
    'net:online': void;
    'net:offline': void;
    /** The device has moved to another network. The value is the reason that the native host gives. */
    'net:changed': string;
    /** The window of the Windows program was hidden. */
    'win:pause': void;
    'win:resume': void;
    /** Another browser tab has written or deleted the record of this name. */
    'aux:changed': string;
    /** The open diary was changed outside the current screen, for example by another browser tab. */
    'diary:followed': void;
    /** The logo of an asset or of a coin has been found. */
    logos: void;
    'logos:quotes': void;
    // diary
    /**
     * The figures of the open diary were computed again, because another diary was opened or the open one has changed.
     */
    'db:rebuilt': void;
    /**
     * The id of the open portfolio. Sent after another portfolio was opened, and after the data of the open one was
     * deleted or replaced, for example by a backup.
     */
    'portfolio:changed': string;
    /** The id of a portfolio that was deleted on this device. */
    'portfolio:removed': string;
    // market
    candles: void;
    'candles:progress': SyncProgress;
    'series:hourly': void;
    /** The id of an exchange that has refused a request because of the user's region. */
    'ex:blocked': string;
    // app
    /** The splash screen begins to fade. */
    'splash:end': void;
    /** A page is shown from its top, after navigation or the Back button. It may be the same page as before. */
    'page:shown': void;
    /** Today's figures at current prices; null while the diary is empty. */
    live: LiveView | null;
    /**
     * Data for the lists of quotes has arrived, for example stock prices, sparklines or the official exchange rate. The
     * price loop announces the prices of coins with "live" instead.
     */
    quotes: void;
    'data:changed': void;
    'days:closed': Day[];
    fx: { cur: string; best: BankRate };
    'fx:changed': void;
    /**
     * New midnight prices or a new official exchange rate have arrived. The app then updates today's figures and sends
     * the event "quotes".
     */
    'quotes:heard': void;
    /** The user has edited the list of quotes. */
    'quotes:edited': void;
    /** Prices or exchange rates of closed days were corrected or added. */
    'days:corrected': void;
    /** The user has switched to the next display currency by clicking on a total. */
    'money:chosen': void;
    /** The user has chosen another theme or language. */
    'look:changed': void;
    /**
     * The translations of the chosen language have been loaded, and the interface was drawn in it. The value is the
     * language's code.
     */
    lang: string;
    tz: void;
    // charts
    /** The instrument whose chart drawings were changed. */
    'drawings:changed': string;
    // alerts
    'alerts:changed': void;
    // account
    /** The user has signed in or out, or the account's data has changed. */
    'server:account': void;
    /** The account's security settings, such as its authenticator, were loaded or changed. */
    'server:security': void;
    /** The server has ended the session without the user having signed out. */
    'server:signed-out': void;
    /** Whether the app server is reachable. */
    'server:conn': boolean;
    /**
     * The code in the link by which a sign-in provider returns to the app. Sent only while the sign-in sheet waits for
     * the code.
     */
    'server:oauth': string;
    'server:sent': { message: OutboxMessage; answer: unknown };
    cloud: void;
    'lock:open': void;
    // linked
    'api:start': { history: boolean };
    'api:synced': SyncResult;
    'api:error': unknown;
    'api:traded': { t: TradeRequest; res: TradeResult };
    /**
     * API keys were deleted from this device, because support staff had revoked them. `ex` lists the exchanges of these
     * keys.
     */
    'api:revoked': { ex: string[] };
    // workspace
    'term:shown': boolean;
    // settings
    /**
     * Which themes, parts of the app or banners are shown may have changed. The value says why: time has passed or
     * another tab has stored new settings of the server (`tick`), this tab has fetched new ones (`fetched`), maintenance
     * or an announcement has changed (`service`), or the user has closed the banner with this id (`dismissed`).
     */
    cond: { tick?: true; fetched?: true; service?: true; dismissed?: string };
    notice: {
      maintenance: ReturnType<typeof getCurrentMaintenance>;
      notice: ReturnType<typeof getCurrentAnnouncement>;
    } | void;
    update: UpdateBuild | null;
    // themes
    /** The time of day, weather or mood of an animated theme has changed. */
    weather: void;
  }
}

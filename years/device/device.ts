/** A simulated browser that runs the app. Its storage survives when the app is closed; the app's memory doesn't. */
import { IDBFactory } from 'fake-indexeddb';
import type { Clock } from '../life/clock';
import { type AppModules, appOf } from './bundle';
import { Connections } from './database';
import { type AskExchange, hostOf } from './host';
import { Line, type Network } from './line';
import { globalsOf, NAMES, type Page } from './page';
import { MemoryStorage } from './memory-storage';

export interface Owned {
  clock: Clock;
  network: Network;
  /** Returns a random number from 0 up to 1. */
  chance: () => number;
  zone: string;
  /** Answers requests to an exchange. With it the device is a computer with the Windows program. */
  exchange?: AskExchange | undefined;
  /** The checkout whose app this device runs, if it differs from that of the other devices. */
  home?: string | undefined;
}

const STARTS_MS = 3000;

/** The bundled apps by checkout. */
const apps = new Map<string | undefined, ReturnType<typeof appOf>>();

export class Device {
  readonly clock: Clock;
  zone: string;
  online = true;
  /** Warnings and errors that the app has logged. */
  readonly said: string[] = [];
  private readonly stored = new MemoryStorage();
  private readonly database = new IDBFactory();
  private readonly files = new Map<string, string>();
  private readonly owned: Owned;
  private running: { app: AppModules; page: Page } | null = null;

  constructor(options: Owned) {
    this.owned = options;
    this.clock = options.clock;
    this.zone = options.zone;
  }

  /** Whether this device runs the app of another checkout. */
  get isOther(): boolean {
    return this.owned.home !== undefined;
  }

  /** The running app. Reading this property also gives the process the time zone of the device. */
  get app(): AppModules {
    if (!this.running) throw new Error('The app is closed');
    this.running.page.enter();
    return this.running.app;
  }

  /** Starts the app, or shows it again if it is hidden. */
  async look(): Promise<void> {
    if (this.running) {
      this.running.page.awake = true;
      this.show(true);
    } else await this.start();
  }

  private async start(): Promise<void> {
    const { chance, network, exchange, home } = this.owned;
    const app = apps.get(home) ?? appOf(NAMES, home);
    apps.set(home, app);
    const startApp = await app;
    const { clock, said: loggedProblems, stored: localStorage } = this;
    const database = new Connections(this.database);
    const applyTimeZone = (): void => {
      if (process.env['TZ'] !== this.zone) process.env['TZ'] = this.zone;
    };
    const isOnline = (): boolean => this.online;
    const events = new EventTarget();
    const page: Page = {
      clock,
      chance,
      said: loggedProblems,
      stored: localStorage,
      database,
      heard: events,
      isOnline,
      enter: applyTimeZone,
      awake: true,
      hidden: false,
    };
    const pageNetwork = new Line(page, network);
    const host = exchange && hostOf(pageNetwork, this.files, exchange, isOnline);
    applyTimeZone();
    this.running = { page, app: startApp(Object.assign(globalsOf(page, pageNetwork), host && { QZAndroid: host })) };
    await clock.pass(STARTS_MS);
  }

  private tell(event: string): void {
    this.running?.page.enter();
    this.running?.page.heard.dispatchEvent(new Event(event));
  }

  private show(visible: boolean): void {
    if (this.running) this.running.page.hidden = !visible;
    this.tell('visibilitychange');
  }

  /** Connects the device to the network or disconnects it. */
  connect(online: boolean): void {
    if (this.online === online) return;
    this.online = online;
    this.tell(online ? 'online' : 'offline');
  }

  /** Hides the app, which then gets no time for its timers until it is shown again. */
  async sleep(): Promise<void> {
    this.show(false);
    await this.clock.settled();
    if (this.running) this.running.page.awake = false;
  }

  /** Ends the app's process without any event, so that the app can't save anything first. */
  close(): void {
    if (!this.running) return;
    const { page } = this.running;
    this.clock.end(page);
    page.database.end();
    this.running = null;
  }
}

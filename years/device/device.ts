/** A simulated browser that runs the app. Its storage survives when the app is closed; the app's memory doesn't. */
import { IDBFactory } from 'fake-indexeddb';
import type { SimulatedClock } from '../life/simulated-clock';
import { type AppModules, appOf } from './bundle';
import { DatabaseConnections } from './database-connections';
import { type ExchangeRequestSender, createWindowsHost } from './windows-host';
import { PageNetwork, type Network } from './page-network';
import { createGlobals, GLOBAL_NAMES, type Page } from './page';
import { MemoryStorage } from './memory-storage';

export interface DeviceOptions {
  clock: SimulatedClock;
  network: Network;
  /** Returns a random number from 0 up to 1. */
  chance: () => number;
  zone: string;
  /**
   * Answers requests to a crypto exchange. If this function is given, the device is a computer with the Windows
   * program, which can store exchange keys.
   */
  exchange?: ExchangeRequestSender | undefined;
  /** The checkout whose app this device runs, if it differs from that of the other devices. */
  home?: string | undefined;
}

const APP_START_MS = 3000;

/** The bundled apps by checkout, so that each checkout is bundled only once. */
const appsByCheckout = new Map<string | undefined, ReturnType<typeof appOf>>();

export class Device {
  readonly clock: SimulatedClock;
  zone: string;
  online = true;
  /** Warnings and errors that the app has logged, and operations that a form has wrongly refused to save. */
  readonly loggedProblems: string[] = [];
  private readonly localStorage = new MemoryStorage();
  private readonly database = new IDBFactory();
  private readonly files = new Map<string, string>();
  private readonly options: DeviceOptions;
  private running: { app: AppModules; page: Page } | null = null;

  constructor(options: DeviceOptions) {
    this.options = options;
    this.clock = options.clock;
    this.zone = options.zone;
  }

  /** Whether this device runs the app of another checkout. */
  get hasOtherVersion(): boolean {
    return this.options.home !== undefined;
  }

  /** The running app. Reading this property also gives the process the time zone of the device. */
  get app(): AppModules {
    if (!this.running) throw new Error('The app is closed');
    this.running.page.enter();
    return this.running.app;
  }

  /** Starts the app, or shows it again if it is hidden. */
  async openApp(): Promise<void> {
    if (this.running) {
      this.running.page.awake = true;
      this.setVisible(true);
    } else await this.start();
  }

  private async start(): Promise<void> {
    const { chance, network, exchange, home } = this.options;
    const app = appsByCheckout.get(home) ?? appOf(GLOBAL_NAMES, home);
    appsByCheckout.set(home, app);
    const startApp = await app;
    const { clock, loggedProblems, localStorage } = this;
    const database = new DatabaseConnections(this.database);
    const applyTimeZone = (): void => {
      if (process.env['TZ'] !== this.zone) process.env['TZ'] = this.zone;
    };
    const isOnline = (): boolean => this.online;
    const events = new EventTarget();
    const page: Page = {
      clock,
      chance,
      loggedProblems,
      localStorage,
      database,
      events,
      isOnline,
      enter: applyTimeZone,
      awake: true,
      hidden: false,
    };
    const pageNetwork = new PageNetwork(page, network);
    const host = exchange && createWindowsHost(pageNetwork, this.files, exchange, isOnline);
    applyTimeZone();
    this.running = {
      page,
      app: startApp(Object.assign(createGlobals(page, pageNetwork), host && { QZAndroid: host })),
    };
    await clock.advance(APP_START_MS);
  }

  private dispatchEvent(event: string): void {
    this.running?.page.enter();
    this.running?.page.events.dispatchEvent(new Event(event));
  }

  private setVisible(visible: boolean): void {
    if (this.running) this.running.page.hidden = !visible;
    this.dispatchEvent('visibilitychange');
  }

  /** Connects the device to the network or disconnects it, and sends the app the event "online" or "offline". */
  setOnline(online: boolean): void {
    if (this.online === online) return;
    this.online = online;
    this.dispatchEvent(online ? 'online' : 'offline');
  }

  /** Hides the app. Its timers don't run until `openApp` shows the app again. */
  async suspend(): Promise<void> {
    this.setVisible(false);
    await this.clock.waitForPendingWork();
    if (this.running) this.running.page.awake = false;
  }

  /** Ends the app's process without any event, so that the app can't save anything first. */
  closeApp(): void {
    if (!this.running) return;
    const { page } = this.running;
    this.clock.stopTimers(page);
    page.database.closeAll();
    this.running = null;
  }
}

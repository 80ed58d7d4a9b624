/** A browser with the app in it: what is stored outlives the app, the app's memory doesn't. */
import { IDBFactory } from 'fake-indexeddb';
import type { Clock } from '../life/clock';
import { type AppModules, appOf } from './bundle';
import { globalsOf, NAMES, type Page } from './page';
import { Shelf } from './shelf';

export interface Request {
  url: string;
  method: string;
  headers: Readonly<Record<string, string>>;
  body: string;
}

/** Fails like a line that is dead. */
export type Network = (asked: Request) => Promise<{ status: number; text: string }>;

export interface Owned {
  clock: Clock;
  network: Network;
  /** 0 up to 1. */
  chance: () => number;
  zone: string;
}

const STARTS_MS = 3000;

let app: ReturnType<typeof appOf> | undefined;

export class Device implements Page {
  readonly clock: Clock;
  readonly chance: () => number;
  readonly stored = new Shelf();
  readonly database = new IDBFactory();
  readonly said: string[] = [];
  heard = new EventTarget();
  awake = false;
  hidden = false;
  online = true;
  zone: string;
  private readonly network: Network;
  private running: AppModules | null = null;

  constructor({ clock, network, chance, zone }: Owned) {
    this.clock = clock;
    this.network = network;
    this.chance = chance;
    this.zone = zone;
  }

  enter(): void {
    if (process.env['TZ'] !== this.zone) process.env['TZ'] = this.zone;
  }

  /** The running app. Whoever uses it has entered the device. */
  get app(): AppModules {
    if (!this.running) throw new Error('The app is closed');
    this.enter();
    return this.running;
  }

  /** The person takes it up, whatever became of the app since. */
  async look(): Promise<void> {
    this.awake = true;
    if (this.running) this.show(true);
    else await this.start();
  }

  private async start(): Promise<void> {
    app ??= appOf(NAMES);
    const begin = await app;
    this.enter();
    this.hidden = false;
    this.heard = new EventTarget();
    this.running = begin(globalsOf(this));
    await this.clock.pass(STARTS_MS);
  }

  private show(visible: boolean): void {
    this.enter();
    this.hidden = !visible;
    this.heard.dispatchEvent(new Event('visibilitychange'));
  }

  /** Put away: the app hears of it, and has no time until somebody looks again. */
  async sleep(): Promise<void> {
    this.show(false);
    await this.clock.settled();
    this.awake = false;
  }

  /** Killed, without a word. */
  close(): void {
    this.clock.drop(this);
    this.awake = false;
    this.running = null;
  }

  async ask(url: string, { method = 'GET', headers, body }: RequestInit = {}): Promise<object> {
    await new Promise<void>((done) => void this.clock.set(this, done, 20 + 200 * this.chance()));
    if (!this.online) throw new TypeError('Failed to fetch');
    const asked = { url, method, headers: Object.fromEntries(new Headers(headers)), body: String(body ?? '') };
    const { status, text } = await this.network(asked);
    return {
      status,
      ok: status < 400,
      headers: new Headers(),
      text: () => Promise.resolve(text),
      json: () => Promise.resolve(JSON.parse(text)),
    };
  }
}

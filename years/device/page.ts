/** Creates the global variables that the app finds in a browser. The DOM is a stub, so nothing is drawn. */
import type { SimulatedClock, TimerOwner } from '../life/simulated-clock';
import { createDateClass } from '../life/process-time';
import { createSeededCrypto } from './seeded-crypto';
import type { DatabaseConnections } from './database-connections';
import type { PageNetwork } from './page-network';
import { createDomStub } from './dom-stub';
import { MemoryStorage } from './memory-storage';

/** One run of the app, from its start until its process ends. */
export interface Page extends TimerOwner {
  readonly clock: SimulatedClock;
  readonly chance: () => number;
  readonly localStorage: MemoryStorage;
  readonly database: DatabaseConnections;
  /** Dispatches the events of both the window and the document to the app's listeners. */
  readonly events: EventTarget;
  readonly isOnline: () => boolean;
  /** Warnings and errors that the app has logged. */
  readonly loggedProblems: string[];
  hidden: boolean;
}

export const SERVER_ORIGIN = 'https://jovimar.test';

/** The app gets its own variable for each of these names, so it can't reach those of the Node.js process. */
export const GLOBAL_NAMES = (
  'globalThis window self document navigator location history screen performance console crypto ' +
  'localStorage sessionStorage indexedDB BroadcastChannel WebSocket fetch Response Worker Image Date Math ' +
  'setTimeout clearTimeout setInterval clearInterval requestAnimationFrame cancelAnimationFrame ' +
  'Node Element addEventListener removeEventListener matchMedia getComputedStyle MutationObserver ResizeObserver IntersectionObserver'
).split(' ');

function createTimers(page: Page): Record<string, unknown> {
  const { clock } = page;
  const clear = (id: number): void => clock.clearTimer(id);
  return {
    setTimeout: (run: () => void, ms?: number) => clock.setTimer(page, run, ms),
    setInterval: (run: () => void, ms?: number) => clock.setTimer(page, run, ms, true),
    requestAnimationFrame: (run: () => void) => clock.setTimer(page, run, 16),
    clearTimeout: clear,
    clearInterval: clear,
    cancelAnimationFrame: clear,
  };
}

export function createGlobals(page: Page, network: PageNetwork): Record<string, unknown> {
  const { clock, events, loggedProblems } = page;
  const listeners = {
    addEventListener: events.addEventListener.bind(events),
    removeEventListener: events.removeEventListener.bind(events),
  };
  const createLogger =
    (how: string) =>
    (...words: unknown[]) =>
      void loggedProblems.push(
        `${how} ${words.map((word) => (word instanceof Error ? word.stack : String(word))).join(' ')}`,
      );
  const document = {
    get hidden() {
      return page.hidden;
    },
    querySelector: () => null,
    querySelectorAll: () => [],
    getElementById: () => null,
    // `innerHTML` isn't parsed: the element always has one child.
    createElement: () => createDomStub({ content: createDomStub({ firstElementChild: createDomStub() }) }),
    ...listeners,
  };
  const navigator = {
    get onLine() {
      return page.isOnline();
    },
  };
  const globals = {
    ...Object.fromEntries(GLOBAL_NAMES.map((name) => [name, createDomStub()])),
    ...createTimers(page),
    ...listeners,
    document: createDomStub(Object.defineProperties(document, Object.getOwnPropertyDescriptors(document))),
    navigator,
    location: new URL(SERVER_ORIGIN),
    performance: { now: () => clock.now, mark() {}, measure() {} },
    console: { log() {}, info() {}, debug() {}, warn: createLogger('warning'), error: createLogger('error') },
    crypto: createSeededCrypto(page.chance, clock),
    localStorage: page.localStorage.asStorage(),
    sessionStorage: new MemoryStorage().asStorage(),
    indexedDB: page.database.asFactory(),
    fetch: network.fetch,
    Response: class extends Response {
      override arrayBuffer(): Promise<ArrayBuffer> {
        return clock.waitForRealWork(super.arrayBuffer());
      }
    },
    Date: createDateClass(clock),
    Math: Object.create(Math, { random: { value: page.chance } }) as object,
    QZ_SERVER_BASE: SERVER_ORIGIN,
  };
  const scope = Object.create(globalThis) as Record<string, unknown>;
  Object.assign(globals, { globalThis: scope, window: scope, self: scope });
  // Some of Node's globals can't be overwritten by an assignment.
  for (const [name, value] of Object.entries(globals)) Object.defineProperty(scope, name, { value, writable: true });
  return scope;
}

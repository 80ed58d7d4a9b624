/**
 * Which tab writes. One tab of a browser leads: it holds a lock for as long as it lives. The tab in
 * which the person acts asks the leader for it and has it a moment later; when the leader closes,
 * the lock passes on by itself. In a native host there is one page only, and it leads.
 */
import { uid } from '../helpers';
import { writeKey } from './keys';
import { followSight, offerIfHidden } from './sight';

interface Change {
  /** Completes when this tab sees all that the leader before it has written. */
  caughtUp(): Promise<void>;
  /** This tab leads from now on. False when it can't. */
  taken(): boolean;
  /** Another tab is to lead: everything must be written first. False keeps the lead here. */
  leaving(): Promise<boolean>;
}

const LOCK = 'jovimar-diary';
/** A new tab starts without the lead when the other one doesn't answer. */
const PATIENCE_MS = 500;
/** A person who types asks once. */
const ASK_MS = 300;
/** The last thing that a leader writes: whose wish it follows. Who hears of it has heard all that was written before. */
const WISH_KEY = 'qz-lead';
/** A leader that closed followed no wish; what it wrote has arrived by then. */
const ARRIVAL_MS = 200;

let leading = true;
let change: Change = { caughtUp: () => Promise.resolve(), taken: () => true, leaving: () => Promise.resolve(true) };
let calls: BroadcastChannel | null = null;
/** Lets go of the lock; null while this tab doesn't hold it. */
let release: (() => void) | null = null;
/** The last wish of this tab to lead, by a name of its own. */
let wish = '';
/** The last wish of any tab: whose it is may stand further back in the queue. */
let wanted = '';
let askedAt = -Infinity;
/** The wish that a leader followed last, and who waits to hear of it. */
let followed = '';
let hears: () => void = () => {};

/** A page that isn't served securely has none: there two tabs may lead for a moment. */
export function hasLocks(): boolean {
  return Boolean(globalThis.navigator?.locks);
}

export function leads(): boolean {
  return leading;
}

function lead(): void {
  askedAt = -Infinity;
  leading = true;
  try {
    leading = change.taken();
  } catch (error) {
    leading = false;
    console.error('lead', error);
  }
  offerIfHidden(leading);
}

function hold(): Promise<void> {
  return new Promise((done) => {
    release = done;
    lead();
  });
}

/** Tabs read each other's writes a moment later, and a portfolio that moves from file to file must not be seen halfway. */
function arrived(): Promise<void> {
  return new Promise((done) => {
    hears = () => {
      if (followed === wish) done();
    };
    hears();
    setTimeout(done, ARRIVAL_MS);
  });
}

/** Lets a tab pass whose wish came later than this one's. */
function passes(): boolean {
  const another = wanted !== wish;
  wanted = wish;
  return another;
}

async function takeOver(): Promise<void> {
  if (passes()) return;
  await arrived();
  await change.caughtUp();
  if (!passes()) await hold();
}

async function queue(): Promise<never> {
  await navigator.locks.request(LOCK, { ifAvailable: true }, (lock) => lock && hold());
  for (;;) await navigator.locks.request(LOCK, takeOver);
}

async function makeWay(asking: string): Promise<void> {
  if (!leading && !release) wanted = asking;
  else if (!leading || (await change.leaving())) {
    leading = false;
    writeKey(WISH_KEY, asking);
    release?.();
    release = null;
  }
}

function askForLead(): void {
  if (leading || performance.now() - askedAt < ASK_MS) return;
  askedAt = performance.now();
  wish = uid();
  wanted = wish;
  calls?.postMessage(wish); // oxlint-disable-line unicorn/require-post-message-target-origin -- a channel has none
  // Without locks whoever acted last leads.
  if (release || !hasLocks()) lead();
}

/** Completes when this tab leads, or when it is clear that another one stays the leader for now. */
export async function joinTabs(told: Change): Promise<void> {
  leading = false;
  calls = new BroadcastChannel('jovimar-tabs');
  calls.addEventListener('message', ({ data }) => void makeWay(String(data)));
  for (const event of ['pointerdown', 'keydown']) addEventListener(event, askForLead, { capture: true, passive: true });
  addEventListener('focus', askForLead);
  followSight(leads, askForLead);
  addEventListener('storage', ({ key, newValue }) => {
    if (key !== WISH_KEY) return;
    followed = newValue ?? '';
    hears();
  });
  await new Promise<void>((known) => {
    change = {
      ...told,
      taken: () => {
        known();
        return told.taken();
      },
    };
    // Where the storage is closed, locks are too.
    if (hasLocks()) queue().catch((error: unknown) => console.warn('lead', error));
    askForLead();
    setTimeout(known, PATIENCE_MS);
  });
}

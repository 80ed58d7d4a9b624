import { forceCloseDatabase, IDBFactory } from 'fake-indexeddb';
import { beforeEach, expect, test, vi } from 'vitest';

const FULL = 'Internal error opening backing store for indexedDB.open.';
const LOST = 'Connection to Indexed Database server lost. Refresh the page to try again';

/**
 * Simulates a phone with one page of the app. After the phone has slept, the page can open databases only through a new
 * frame; otherwise opening fails with the message `words`.
 */
class Sleeper {
  frames = 0;
  /** The time until a database opens, in milliseconds. */
  needsMs = 0;
  /** If true, no database can be opened, not even through a new frame. */
  staysBroken = false;
  private sleeps = 0;
  private readonly kept = new IDBFactory();
  private opened: IDBDatabase[] = [];

  constructor(private readonly words: string) {
    this.showPage();
    vi.stubGlobal('document', {
      createElement: () => ({ contentWindow: { indexedDB: this.connection() } }),
      body: { append: () => void this.frames++ },
    });
  }

  showPage(): void {
    vi.resetModules();
    vi.stubGlobal('indexedDB', this.connection());
  }

  private connection() {
    const since = this.sleeps;
    return {
      open: (name: string) => {
        const asked = Object.assign(new EventTarget(), { result: {}, error: {} });
        if (since === this.sleeps && !this.staysBroken) setTimeout(() => this.open(name, asked), this.needsMs);
        else {
          asked.error = new DOMException(this.words, 'UnknownError');
          setTimeout(() => asked.dispatchEvent(new Event('error')));
        }
        return asked;
      },
    };
  }

  private open(name: string, asked: EventTarget & { result: object }): void {
    const request = this.kept.open(name, 1);
    for (const event of ['upgradeneeded', 'success'])
      request.addEventListener(event, () => {
        asked.result = request.result;
        asked.dispatchEvent(new Event(event));
      });
    request.addEventListener('success', () => this.opened.push(request.result));
  }

  sleep(): void {
    this.sleeps++;
    this.close();
  }

  close(): void {
    for (const database of this.opened.splice(0)) forceCloseDatabase(database as never);
  }
}

async function storages() {
  const [{ openDiaryStorage }, big, caches] = await Promise.all([
    import('./disk'),
    import('./big-records'),
    import('./caches'),
  ]);
  await caches.preloadCacheRecords();
  return { disk: await openDiaryStorage(() => {}), big, caches };
}

beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue();
});

test('after each time that a phone slept, the diary, big records and caches are written through one new frame', async () => {
  const phone = new Sleeper(LOST);
  const { disk, big, caches } = await storages();
  for (let sleeps = 1; sleeps < 4; sleeps++) {
    phone.sleep();
    const saved = big.saveBigRecord(`copy ${sleeps}`, sleeps);
    caches.writeCacheRecord(`qz-c-${sleeps}`, 'candles');
    const write = () => disk.write([[`qz-note-${sleeps}`, 'entry']], sleeps);
    await write().catch(async () => (await disk.reopen()) && write());
    expect([await saved, phone.frames]).toEqual([true, sleeps]);
  }

  phone.showPage();
  const next = await storages();
  expect([...(await next.disk.read()).files.keys()]).toEqual(['qz-note-1', 'qz-note-2', 'qz-note-3']);
  expect(await next.big.listBigRecordNames()).toEqual(['copy 1', 'copy 2', 'copy 3']);
  expect([1, 2, 3].map((n) => next.caches.readCacheRecord(`qz-c-${n}`))).toEqual(['candles', 'candles', 'candles']);
});

test('when the databases of a phone stay unreachable, writing fails after a few new frames', async () => {
  const phone = new Sleeper(LOST);
  const { disk, big } = await storages();
  phone.sleep();
  phone.staysBroken = true;
  expect([await disk.reopen(), await big.saveBigRecord('copy', 1)]).toEqual([false, false]);
  const { frames } = phone;
  await new Promise((done) => setTimeout(done, 50));
  expect(phone.frames).toBe(frames);
  expect(frames).toBeLessThan(10);
});

test('a disk error isn’t treated like a phone that slept, so no frame is created', async () => {
  const computer = new Sleeper(FULL);
  const { disk, big } = await storages();
  computer.sleep();
  expect([await disk.reopen(), await big.saveBigRecord('copy', 1), computer.frames]).toEqual([false, false, 0]);
});

test.each([
  ['a phone that wakes up is given', 'Apple Computer, Inc.', true],
  ['another browser isn’t given', 'Google Inc.', false],
])('%s five seconds to open the diary’s database', async (_who, vendor, opens) => {
  vi.stubGlobal('navigator', { vendor });
  const device = new Sleeper(LOST);
  const { disk } = await storages();
  device.close();
  device.needsMs = 5000;
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const reopened = disk.reopen();
  await vi.advanceTimersByTimeAsync(5000);
  vi.useRealTimers();
  expect(await reopened).toBe(opens);
});

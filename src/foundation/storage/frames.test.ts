import { forceCloseDatabase, IDBFactory } from 'fake-indexeddb';
import { beforeEach, expect, test, vi } from 'vitest';

const FULL = 'Internal error opening backing store for indexedDB.open.';
const LOST = 'Connection to Indexed Database server lost. Refresh the page to try again';

/** A browser with one page. To what was there before it slept it says `words` ever after. */
class Sleeper {
  frames = 0;
  private sleeps = 0;
  private readonly kept = new IDBFactory();
  private opened: IDBDatabase[] = [];

  constructor(private readonly words: string) {
    vi.stubGlobal('indexedDB', this.connection());
    vi.stubGlobal('document', {
      createElement: () => ({ contentWindow: { indexedDB: this.connection() }, remove() {} }),
      body: { append: () => void this.frames++ },
    });
  }

  private connection() {
    const since = this.sleeps;
    const answer = (request: IDBOpenDBRequest): IDBOpenDBRequest => {
      request.addEventListener('success', () => this.opened.push(request.result));
      return request;
    };
    const refuse = () => {
      const request = Object.assign(new EventTarget(), { error: new DOMException(this.words, 'UnknownError') });
      queueMicrotask(() => request.dispatchEvent(new Event('error')));
      return request;
    };
    return {
      open: (name: string) => (since === this.sleeps ? answer(this.kept.open(name, 1)) : refuse()),
      databases: () => this.kept.databases(),
    };
  }

  sleep(): void {
    this.sleeps++;
    for (const database of this.opened.splice(0)) forceCloseDatabase(database as never);
  }
}

async function page() {
  const [{ openDisk }, big, caches] = await Promise.all([import('./disk'), import('./big'), import('./caches')]);
  await caches.openCaches();
  return { disk: await openDisk(() => {}), big, caches };
}

beforeEach(() => {
  vi.resetModules();
  vi.spyOn(console, 'warn').mockReturnValue();
});

test('however often a phone has slept, the diary, the big records and the caches are written through one frame more', async () => {
  const phone = new Sleeper(LOST);
  const { disk, big, caches } = await page();
  for (let sleeps = 1; sleeps < 4; sleeps++) {
    phone.sleep();
    const saved = big.saveBig(`copy ${sleeps}`, sleeps);
    caches.writeCache(`qz-c-${sleeps}`, 'candles');
    const write = () => disk.write([[`qz-note-${sleeps}`, 'entry']], sleeps);
    await write().catch(async () => (await disk.reopen()) && write());
    expect([await saved, phone.frames]).toEqual([true, sleeps]);
  }

  vi.resetModules();
  vi.stubGlobal('indexedDB', (document.createElement('iframe').contentWindow as Window).indexedDB);
  const next = await page();
  expect([...(await next.disk.read()).files.keys()]).toEqual(['qz-note-1', 'qz-note-2', 'qz-note-3']);
  expect(await next.big.bigNames()).toEqual(['copy 1', 'copy 2', 'copy 3']);
  expect([1, 2, 3].map((n) => next.caches.readCache(`qz-c-${n}`))).toEqual(['candles', 'candles', 'candles']);
});

test('a disk that fails is no phone that slept: no frame is made for it', async () => {
  const computer = new Sleeper(FULL);
  const { disk, big } = await page();
  computer.sleep();
  expect([await disk.reopen(), await big.saveBig('copy', 1), computer.frames]).toEqual([false, false, 0]);
});

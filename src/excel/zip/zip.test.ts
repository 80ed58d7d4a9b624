import { randomBytes } from 'node:crypto';
import { deflateRawSync } from 'node:zlib';
import { unzipSync, zipSync } from 'fflate';
import { describe, expect, it, vi } from 'vitest';
import { utf8Encode } from '../../foundation/bytes';
import { createTestArchive } from '../fixture';
import { ImportMemoryBudget } from './import-budget';
import { concatenateBytes } from './format';
import { inflateRaw } from './inflate';
import { listZipEntries } from './read';
import { ZipWriter } from './writer';

const TEXT = utf8Encode('Доход по дням. '.repeat(200));
const packed = await createTestArchive({ a: TEXT }).finishAsync();

/** Returns an archive with one compressed entry, after overwriting a field of the entry's directory record. */
function withField(offset: number, value: number, bytes: 2 | 4 = 4): Uint8Array {
  const copy = Buffer.from(packed);
  copy.writeUIntLE(value, copy.indexOf('PK\x01\x02') + offset, bytes);
  return copy;
}
const entryOf = (archive: Uint8Array): Uint8Array | undefined => listZipEntries(archive).files.get('a')?.read();

describe('writing an archive', () => {
  const parts = {
    'папка/отчёт.xml': TEXT,
    short: new Uint8Array(127),
    long: new Uint8Array(128),
    noise: new Uint8Array(randomBytes(5000)),
    empty: new Uint8Array(0),
  };

  it('gives an archive that the app and another library can read, and compresses only entries that become smaller', async () => {
    const bytes = await createTestArchive(parts).finishAsync();
    const { names, files } = listZipEntries(bytes);
    expect(names).toEqual(Object.keys(parts));
    expect([...files.values()].map(({ method }) => method)).toEqual([8, 0, 8, 0, 0]);
    expect(Object.fromEntries([...files].map(([name, entry]) => [name, entry.read()]))).toEqual(parts);
    expect(unzipSync(bytes)).toEqual(parts);
    expect([...new ZipWriter().finish()]).toEqual([0x50, 0x4b, 5, 6, ...new Uint8Array(18)]);
  });

  it('stores entries uncompressed when the platform has no CompressionStream', async () => {
    vi.stubGlobal('CompressionStream', undefined);
    const bytes = await createTestArchive({ a: TEXT }).finishAsync();
    vi.unstubAllGlobals();
    expect(listZipEntries(bytes).files.get('a')).toMatchObject({ method: 0, size: TEXT.length });
  });
});

describe('reading an archive of another program', () => {
  it.each([
    ['extra fields', zipSync({ a: [TEXT, { extra: { 7: new Uint8Array(40) } }] })],
    ['the longest comment', concatenateBytes([packed, new Uint8Array(0xffff)])],
    ['no checksum', withField(16, 0)],
    ['a size of four gigabytes', withField(24, 0xffffffff)],
  ])('works with %s', (_, archive) => expect(entryOf(archive)).toEqual(TEXT));

  it('decodes names with one byte per character unless the archive marks them as UTF-8', () => {
    const archive = Buffer.from(withField(8, 0, 2));
    archive[archive.indexOf('PK\x01\x02') + 46] = 0xe9;
    expect(listZipEntries(archive).names).toEqual(['é']);
  });

  it.each([
    ['no archive', TEXT, 'Файл не является ZIP/XLSX архивом'],
    ['too short', packed.subarray(-21), 'Файл не является ZIP/XLSX архивом'],
    ['a record without its signature', withField(0, 0), 'ZIP: повреждён каталог'],
    ['a record that runs past the end', withField(28, 999, 2), 'ZIP: повреждён каталог'],
    ['another method', withField(10, 12, 2), 'ZIP: неподдерживаемое сжатие 12'],
    ['encrypted', withField(8, 1, 2), 'ZIP: архив защищён паролем'],
    ['a wrong checksum', withField(16, 1), 'ZIP: данные повреждены'],
    ['cut', withField(20, 99_999), 'ZIP: данные повреждены'],
    ['data outside the file', withField(42, 99_999), 'ZIP: данные повреждены'],
  ])('fails with a reason: %s', (_, archive, message) => expect(() => entryOf(archive)).toThrow(message));

  it('counts each read of an entry against the memory budget', () => {
    const entry = listZipEntries(packed, new ImportMemoryBudget(100_000)).files.get('a');
    expect(() => Array.from({ length: 10 }, () => entry?.read())).toThrow('Файл слишком велик');
  });
});

describe('decompressing a stream', () => {
  it('fails wherever the stream is cut, and when it refers to data before its start', () => {
    const stream = deflateRawSync(TEXT);
    for (let length = 0; length < stream.length; length++) {
      expect(() => inflateRaw(stream.subarray(0, length))).toThrow('ZIP: данные повреждены');
    }
    expect(() => inflateRaw(deflateRawSync(TEXT, { dictionary: TEXT }))).toThrow('ZIP: данные повреждены');
  });

  it('works for large data with blocks of every kind, and ignores bytes after the end', () => {
    const data = Buffer.concat([randomBytes(300_000), TEXT, Buffer.from(randomBytes(300_000).toString('hex'))]);
    for (const level of [0, 6]) {
      const stream = concatenateBytes([deflateRawSync(data, { level }), new Uint8Array(2 ** 20)]);
      expect(data.equals(inflateRaw(stream))).toBe(true);
    }
  });

  it('fails when the result is larger than an entry may be', () => {
    const bomb = deflateRawSync(Buffer.alloc(129 * 2 ** 20), { level: 1 });
    expect(() => inflateRaw(bomb)).toThrow('Файл слишком велик');
  });
});

import { utf8Encode } from '../../foundation/bytes';
import type { Bytes } from '../../foundation/storage/file-dialogs';
import { createTooLargeError } from './import-budget';
import {
  CENTRAL_DIRECTORY_HEADER,
  crc32,
  METHOD_DEFLATED,
  END_OF_CENTRAL_DIRECTORY,
  concatenateBytes,
  LOCAL_FILE_HEADER,
  METHOD_STORED,
  FLAG_UTF8_NAME,
} from './format';

const VERSION = 20;
/** The minimum size in bytes for compression. Shorter data hardly shrinks. */
const WORTH_PACKING = 128;
const MOST_ENTRIES = 0xffff;

/** Convert a number to two or four bytes, with the lowest byte first. */
const u16 = (value: number): number[] => [value & 0xff, (value >>> 8) & 0xff];
const u32 = (value: number): number[] => [...u16(value), ...u16(value >>> 16)];

function dosStamp(now: Date): number[] {
  return [
    ...u16((now.getHours() << 11) | (now.getMinutes() << 5) | (now.getSeconds() >> 1)),
    ...u16(((now.getFullYear() - 1980) << 9) | ((now.getMonth() + 1) << 5) | now.getDate()),
  ];
}

export function canDeflate(): boolean {
  try {
    return Boolean(new CompressionStream('deflate-raw'));
  } catch {
    return false;
  }
}

/** Returns null if the compression fails or doesn't reduce the size. */
async function deflated(data: Bytes): Promise<Bytes | null> {
  if (data.length < WORTH_PACKING) return null;
  try {
    const stream = new Blob([data]).stream().pipeThrough(new CompressionStream('deflate-raw'));
    const packed = new Uint8Array(await new Response(stream).arrayBuffer());
    return packed.length < data.length ? packed : null;
  } catch {
    return null;
  }
}

/** Writes a ZIP archive. */
export class Writer {
  readonly #entries: { name: Bytes; data: Bytes; packed: Bytes | null }[] = [];

  add(name: string, data: string | Bytes): void {
    if (this.#entries.length === MOST_ENTRIES) throw createTooLargeError();
    this.#entries.push({
      name: utf8Encode(name),
      data: typeof data === 'string' ? utf8Encode(data) : data,
      packed: null,
    });
  }

  finish(): Bytes {
    const stamp = dosStamp(new Date());
    const files: Uint8Array[] = [];
    const directory: Uint8Array[] = [];
    let offset = 0;
    let directorySize = 0;
    for (const { name, data, packed } of this.#entries) {
      const body = packed ?? data;
      const kind = [VERSION, FLAG_UTF8_NAME, packed ? METHOD_DEFLATED : METHOD_STORED].flatMap(u16);
      const sizes = [crc32(data), body.length, data.length].flatMap(u32);
      const described = [...kind, ...stamp, ...sizes, ...u16(name.length), ...u16(0)];
      const noCommentNorAttributes = [...u16(0), ...u16(0), ...u16(0), ...u32(0)];
      files.push(Uint8Array.of(...u32(LOCAL_FILE_HEADER.signature), ...described), name, body);
      directory.push(
        Uint8Array.of(...u32(CENTRAL_DIRECTORY_HEADER.signature), ...u16(VERSION), ...described),
        Uint8Array.of(...noCommentNorAttributes, ...u32(offset)),
        name,
      );
      offset += LOCAL_FILE_HEADER.length + name.length + body.length;
      directorySize += CENTRAL_DIRECTORY_HEADER.length + name.length;
    }
    const counts = [0, 0, this.#entries.length, this.#entries.length].flatMap(u16);
    const end = Uint8Array.of(
      ...u32(END_OF_CENTRAL_DIRECTORY.signature),
      ...counts,
      ...u32(directorySize),
      ...u32(offset),
      ...u16(0),
    );
    return concatenateBytes([...files, ...directory, end]);
  }

  /** Compresses the entries that get smaller, if the browser supports it, and returns the archive. */
  async finishAsync(): Promise<Bytes> {
    if (canDeflate()) {
      await Promise.all(
        this.#entries.map(async (entry) => {
          entry.packed = await deflated(entry.data);
        }),
      );
    }
    return this.finish();
  }
}

import { utf8Encode } from '../../foundation/bytes';
import type { Bytes } from '../../foundation/storage/file-dialogs';
import { createFileTooLargeError } from './import-budget';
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
/** Data with fewer bytes is stored uncompressed, because it would hardly shrink. */
const MIN_PACKED_BYTES = 128;
const MAX_ENTRIES = 0xffff;

/** Converts a number to two bytes, the lowest byte first. */
const toUint16Bytes = (value: number): number[] => [value & 0xff, (value >>> 8) & 0xff];
/** Converts a number to four bytes, the lowest byte first. */
const toUint32Bytes = (value: number): number[] => [...toUint16Bytes(value), ...toUint16Bytes(value >>> 16)];

function toDosTimestamp(now: Date): number[] {
  return [
    ...toUint16Bytes((now.getHours() << 11) | (now.getMinutes() << 5) | (now.getSeconds() >> 1)),
    ...toUint16Bytes(((now.getFullYear() - 1980) << 9) | ((now.getMonth() + 1) << 5) | now.getDate()),
  ];
}

export function canDeflate(): boolean {
  try {
    return Boolean(new CompressionStream('deflate-raw'));
  } catch {
    return false;
  }
}

/**
 * Returns the compressed data. Returns null if the data is too short to compress, if the compression fails, or if it
 * doesn't reduce the size.
 */
async function deflate(data: Bytes): Promise<Bytes | null> {
  if (data.length < MIN_PACKED_BYTES) return null;
  try {
    const stream = new Blob([data]).stream().pipeThrough(new CompressionStream('deflate-raw'));
    const packed = new Uint8Array(await new Response(stream).arrayBuffer());
    return packed.length < data.length ? packed : null;
  } catch {
    return null;
  }
}

/** Collects files and returns them as a ZIP archive: uncompressed with `finish`, compressed with `finishAsync`. */
export class ZipWriter {
  readonly #entries: { name: Bytes; data: Bytes; packed: Bytes | null }[] = [];

  add(name: string, data: string | Bytes): void {
    if (this.#entries.length === MAX_ENTRIES) throw createFileTooLargeError();
    this.#entries.push({
      name: utf8Encode(name),
      data: typeof data === 'string' ? utf8Encode(data) : data,
      packed: null,
    });
  }

  finish(): Bytes {
    const stamp = toDosTimestamp(new Date());
    const files: Uint8Array[] = [];
    const directory: Uint8Array[] = [];
    let offset = 0;
    let directorySize = 0;
    for (const { name, data, packed } of this.#entries) {
      const body = packed ?? data;
      const kind = [VERSION, FLAG_UTF8_NAME, packed ? METHOD_DEFLATED : METHOD_STORED].flatMap(toUint16Bytes);
      const sizes = [crc32(data), body.length, data.length].flatMap(toUint32Bytes);
      const described = [...kind, ...stamp, ...sizes, ...toUint16Bytes(name.length), ...toUint16Bytes(0)];
      const noCommentNorAttributes = [
        ...toUint16Bytes(0),
        ...toUint16Bytes(0),
        ...toUint16Bytes(0),
        ...toUint32Bytes(0),
      ];
      files.push(Uint8Array.of(...toUint32Bytes(LOCAL_FILE_HEADER.signature), ...described), name, body);
      directory.push(
        Uint8Array.of(...toUint32Bytes(CENTRAL_DIRECTORY_HEADER.signature), ...toUint16Bytes(VERSION), ...described),
        Uint8Array.of(...noCommentNorAttributes, ...toUint32Bytes(offset)),
        name,
      );
      offset += LOCAL_FILE_HEADER.length + name.length + body.length;
      directorySize += CENTRAL_DIRECTORY_HEADER.length + name.length;
    }
    const counts = [0, 0, this.#entries.length, this.#entries.length].flatMap(toUint16Bytes);
    const end = Uint8Array.of(
      ...toUint32Bytes(END_OF_CENTRAL_DIRECTORY.signature),
      ...counts,
      ...toUint32Bytes(directorySize),
      ...toUint32Bytes(offset),
      ...toUint16Bytes(0),
    );
    return concatenateBytes([...files, ...directory, end]);
  }

  /** Compresses the entries that get smaller, if the browser supports it, and returns the archive. */
  async finishAsync(): Promise<Bytes> {
    if (canDeflate()) {
      await Promise.all(
        this.#entries.map(async (entry) => {
          entry.packed = await deflate(entry.data);
        }),
      );
    }
    return this.finish();
  }
}

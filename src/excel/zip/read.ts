import { utf8Decode } from '../../foundation/bytes';
import { T } from '../../foundation/i18n';
import { ImportBudget, MAX_ENTRY_BYTES, createTooLargeError } from './import-budget';
import {
  CENTRAL_DIRECTORY_HEADER,
  crc32,
  METHOD_DEFLATED,
  FLAG_ENCRYPTED,
  END_OF_CENTRAL_DIRECTORY,
  LOCAL_FILE_HEADER,
  METHOD_STORED,
  FLAG_UTF8_NAME,
} from './format';
import { createDamagedZipError, inflateRaw } from './inflate';

export interface ZipEntry {
  name: string;
  method: number;
  /** Unpacked, as the archive says. */
  size: number;
  /** Unpacks anew on every call. A stored entry is a view into the archive. */
  read(): Uint8Array;
}

export interface ZipListing {
  /** In the archive's order. Of two entries with one name both stand here, and the later one in `files`. */
  names: string[];
  files: Map<string, ZipEntry>;
}

const LONGEST_COMMENT = 0xffff;
/** What reading an entry costs beyond its bytes: one tiny entry may be asked for a million times. */
const EFFORT = 16 * 1024;

function decodeName(bytes: Uint8Array, flags: number): string {
  return flags & FLAG_UTF8_NAME ? utf8Decode(bytes) : String.fromCharCode(...bytes);
}

class Archive {
  readonly #view: DataView;

  constructor(
    readonly bytes: Uint8Array,
    readonly allowance: ImportBudget,
  ) {
    this.#view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  }

  u16(at: number): number {
    return this.#view.getUint16(at, true);
  }

  u32(at: number): number {
    return this.#view.getUint32(at, true);
  }
}

function findEnd(archive: Archive): number {
  const last = archive.bytes.length - END_OF_CENTRAL_DIRECTORY.length;
  for (let at = last; at >= Math.max(0, last - LONGEST_COMMENT); at--)
    if (archive.u32(at) === END_OF_CENTRAL_DIRECTORY.signature) return at;
  throw new Error(T('Файл не является ZIP/XLSX архивом'));
}

/** Sizes are the directory's; only where the data begin is told by the header before them. */
function packedData(archive: Archive, record: number): Uint8Array {
  const header = archive.u32(record + 42);
  if (header + LOCAL_FILE_HEADER.length > archive.bytes.length) throw createDamagedZipError();
  const start = header + LOCAL_FILE_HEADER.length + archive.u16(header + 26) + archive.u16(header + 28);
  const end = start + archive.u32(record + 20);
  if (end > archive.bytes.length) throw createDamagedZipError();
  return archive.bytes.subarray(start, end);
}

function unpack(archive: Archive, record: number): Uint8Array {
  const method = archive.u16(record + 10);
  if (method !== METHOD_STORED && method !== METHOD_DEFLATED)
    throw new Error(`${T('ZIP: неподдерживаемое сжатие')} ${method}`);
  if (archive.u16(record + 8) & FLAG_ENCRYPTED) throw new Error(T('ZIP: архив защищён паролем'));
  const packed = packedData(archive, record);
  if (packed.length > MAX_ENTRY_BYTES) throw createTooLargeError();
  archive.allowance.spend(packed.length + EFFORT);
  const data = method === METHOD_STORED ? packed : inflateRaw(packed, archive.allowance);
  const crc = archive.u32(record + 16);
  if (crc !== 0 && crc !== crc32(data)) throw createDamagedZipError();
  return data;
}

/** Where the directory's record that begins here ends. */
function recordEnd(archive: Archive, at: number): number {
  const { length } = archive.bytes;
  if (at + CENTRAL_DIRECTORY_HEADER.length <= length && archive.u32(at) === CENTRAL_DIRECTORY_HEADER.signature) {
    const end =
      at + CENTRAL_DIRECTORY_HEADER.length + archive.u16(at + 28) + archive.u16(at + 30) + archive.u16(at + 32);
    if (end <= length) return end;
  }
  throw new Error(T('ZIP: повреждён каталог'));
}

/** Lists an archive. Nothing is unpacked until an entry is read. */
export function readZip(bytes: Uint8Array, allowance = new ImportBudget()): ZipListing {
  const archive = new Archive(bytes, allowance);
  const end = findEnd(archive);
  const listing: ZipListing = { names: [], files: new Map() };
  let next = archive.u32(end + 16);
  for (let left = archive.u16(end + 10); left > 0; left--) {
    const record = next;
    next = recordEnd(archive, record);
    const nameAt = record + CENTRAL_DIRECTORY_HEADER.length;
    const name = decodeName(bytes.subarray(nameAt, nameAt + archive.u16(record + 28)), archive.u16(record + 8));
    listing.names.push(name);
    listing.files.set(name, {
      name,
      method: archive.u16(record + 10),
      size: archive.u32(record + 24),
      read: () => unpack(archive, record),
    });
  }
  return listing;
}

import { utf8Decode } from '../../foundation/bytes';
import { T } from '../../foundation/i18n';
import { ImportMemoryBudget, MAX_ENTRY_BYTES, createFileTooLargeError } from './import-budget';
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
  /** The unpacked size that the archive states. */
  size: number;
  /**
   * Unpacks the entry again on every call. For an uncompressed entry, the result is a view of the archive's own bytes.
   */
  read(): Uint8Array;
}

export interface ZipListing {
  /**
   * The names of all entries in the archive's order. If two entries have the same name, both are listed here, and
   * `files` has the later one.
   */
  names: string[];
  files: Map<string, ZipEntry>;
}

const MAX_COMMENT_LENGTH = 0xffff;
/**
 * How much of the import budget each read entry uses in addition to its own bytes, because an archive may have tens of
 * thousands of tiny entries.
 */
const ENTRY_COST = 16 * 1024;

function decodeName(bytes: Uint8Array, flags: number): string {
  return flags & FLAG_UTF8_NAME ? utf8Decode(bytes) : String.fromCharCode(...bytes);
}

class Archive {
  readonly #view: DataView;

  constructor(
    readonly bytes: Uint8Array,
    readonly budget: ImportMemoryBudget,
  ) {
    this.#view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  }

  readUint16(at: number): number {
    return this.#view.getUint16(at, true);
  }

  readUint32(at: number): number {
    return this.#view.getUint32(at, true);
  }
}

function findEndRecord(archive: Archive): number {
  const last = archive.bytes.length - END_OF_CENTRAL_DIRECTORY.length;
  for (let at = last; at >= Math.max(0, last - MAX_COMMENT_LENGTH); at--)
    if (archive.readUint32(at) === END_OF_CENTRAL_DIRECTORY.signature) return at;
  throw new Error(T('Файл не является ZIP/XLSX архивом'));
}

/**
 * Returns the compressed bytes of an entry. Its size is taken from the archive's directory, because the header before
 * the data may lack it.
 */
function getPackedData(archive: Archive, record: number): Uint8Array {
  const header = archive.readUint32(record + 42);
  if (header + LOCAL_FILE_HEADER.length > archive.bytes.length) throw createDamagedZipError();
  const start = header + LOCAL_FILE_HEADER.length + archive.readUint16(header + 26) + archive.readUint16(header + 28);
  const end = start + archive.readUint32(record + 20);
  if (end > archive.bytes.length) throw createDamagedZipError();
  return archive.bytes.subarray(start, end);
}

function unpackEntry(archive: Archive, record: number): Uint8Array {
  const method = archive.readUint16(record + 10);
  if (method !== METHOD_STORED && method !== METHOD_DEFLATED)
    throw new Error(`${T('ZIP: неподдерживаемое сжатие')} ${method}`);
  if (archive.readUint16(record + 8) & FLAG_ENCRYPTED) throw new Error(T('ZIP: архив защищён паролем'));
  const packed = getPackedData(archive, record);
  if (packed.length > MAX_ENTRY_BYTES) throw createFileTooLargeError();
  archive.budget.spend(packed.length + ENTRY_COST);
  const data = method === METHOD_STORED ? packed : inflateRaw(packed, archive.budget);
  const crc = archive.readUint32(record + 16);
  if (crc !== 0 && crc !== crc32(data)) throw createDamagedZipError();
  return data;
}

/** Returns the end of the directory record that begins at `at`. */
function getRecordEnd(archive: Archive, at: number): number {
  const { length } = archive.bytes;
  if (at + CENTRAL_DIRECTORY_HEADER.length <= length && archive.readUint32(at) === CENTRAL_DIRECTORY_HEADER.signature) {
    const end =
      at +
      CENTRAL_DIRECTORY_HEADER.length +
      archive.readUint16(at + 28) +
      archive.readUint16(at + 30) +
      archive.readUint16(at + 32);
    if (end <= length) return end;
  }
  throw new Error(T('ZIP: повреждён каталог'));
}

/** Lists the entries of an archive. An entry is unpacked only when it is read. */
export function listZipEntries(bytes: Uint8Array, budget = new ImportMemoryBudget()): ZipListing {
  const archive = new Archive(bytes, budget);
  const end = findEndRecord(archive);
  const listing: ZipListing = { names: [], files: new Map() };
  let next = archive.readUint32(end + 16);
  for (let left = archive.readUint16(end + 10); left > 0; left--) {
    const record = next;
    next = getRecordEnd(archive, record);
    const nameAt = record + CENTRAL_DIRECTORY_HEADER.length;
    const name = decodeName(
      bytes.subarray(nameAt, nameAt + archive.readUint16(record + 28)),
      archive.readUint16(record + 8),
    );
    listing.names.push(name);
    listing.files.set(name, {
      name,
      method: archive.readUint16(record + 10),
      size: archive.readUint32(record + 24),
      read: () => unpackEntry(archive, record),
    });
  }
  return listing;
}

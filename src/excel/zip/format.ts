/** The header before an entry's data: its signature, and its length without the file name. */
export const LOCAL_FILE_HEADER = { signature: 0x04034b50, length: 30 };
/** The header of an entry in the archive's directory: its signature, and its length without the file name. */
export const CENTRAL_DIRECTORY_HEADER = { signature: 0x02014b50, length: 46 };
/** The record at the end of an archive: its signature, and its length without the comment. */
export const END_OF_CENTRAL_DIRECTORY = { signature: 0x06054b50, length: 22 };

export const METHOD_STORED = 0;
export const METHOD_DEFLATED = 8;

export const FLAG_ENCRYPTED = 0x0001;
export const FLAG_UTF8_NAME = 0x0800;

const CRC_TABLE = Int32Array.from({ length: 256 }, (_, byte) => {
  let rest = byte;
  for (let bit = 0; bit < 8; bit++) rest = rest & 1 ? 0xedb88320 ^ (rest >>> 1) : rest >>> 1;
  return rest;
});

export function crc32(bytes: Uint8Array): number {
  let crc = -1;
  for (let i = 0; i < bytes.length; i++) crc = (CRC_TABLE[(crc ^ (bytes[i] ?? 0)) & 0xff] ?? 0) ^ (crc >>> 8);
  return ~crc >>> 0;
}

export function concatenateBytes(pieces: readonly Uint8Array[]): Uint8Array<ArrayBuffer> {
  const whole = new Uint8Array(pieces.reduce((length, piece) => length + piece.length, 0));
  let at = 0;
  for (const piece of pieces) {
    whole.set(piece, at);
    at += piece.length;
  }
  return whole;
}

/** A picture as a device sends it. What it says of its size isn't believed. */
import { Type } from 'typebox';
import { MAX_PICTURE_SIDE } from '../../src/community/rules/limits';
import { withErrorCode } from '../requests/kit/body';
import { HttpError } from '../requests/kit/http-error';

const START = Buffer.from([0xff, 0xd8, 0xff]);
const LARGEST = 1024 * 1024;
/** A browser draws the whole picture anew for each. Devices send one, and a progressive picture has some ten. */
const MOST_SCANS = 100;
const SCAN = Buffer.from([0xff, 0xda]);

/** Baseline, extended and progressive. */
const FRAMES = new Set([0xffc0, 0xffc1, 0xffc2]);
/** Marker, length, precision, height and width. */
const FRAME_HEAD = 9;
/** Huffman and quantisation tables, the restart interval, a comment. */
const TABLES = new Set([0xffc4, 0xffdb, 0xffdd, 0xfffe]);
/** The first of sixteen markers for an application's notes. */
const APPLICATION = 0xffe0;

export const PictureField = Type.Object({ data: Type.String() }, withErrorCode('bad_image'));

export interface Jpeg {
  bytes: Buffer;
  w: number;
  h: number;
}

export function isJpeg(bytes: Buffer): boolean {
  return bytes.subarray(0, START.length).equals(START);
}

/**
 * From the first frame, as a browser reads it. Only tables and notes may stand before that, each right after the other:
 * a reader that skips or searches can be shown a small frame where the browser finds a huge one.
 */
function sizeOf(bytes: Buffer): { w: number; h: number } | null {
  if (!isJpeg(bytes) || bytes.length > LARGEST) return null;
  for (let at = 2; at + FRAME_HEAD <= bytes.length; at += 2 + bytes.readUInt16BE(at + 2)) {
    const marker = bytes.readUInt16BE(at);
    if (FRAMES.has(marker)) return { h: bytes.readUInt16BE(at + 5), w: bytes.readUInt16BE(at + 7) };
    if (!TABLES.has(marker) && (marker & 0xfff0) !== APPLICATION) break;
  }
  return null;
}

/** Among the pixels no marker stands by chance. In a note one may: that counts too much, never too little. */
function hasManyScans(bytes: Buffer): boolean {
  let scans = 0;
  for (let at = bytes.indexOf(SCAN); at >= 0 && scans <= MOST_SCANS; at = bytes.indexOf(SCAN, at + 2)) scans++;
  return scans > MOST_SCANS;
}

/** A small file can name a size whose pixels fill a reader's memory, so the header's size is checked too. */
export function parseJpeg(base64: string, side = MAX_PICTURE_SIDE): Jpeg {
  const bytes = Buffer.from(base64, 'base64');
  const { w = 0, h = 0 } = sizeOf(bytes) ?? {};
  if (Math.min(w, h) > 0 && Math.max(w, h) <= side && !hasManyScans(bytes)) return { bytes, w, h };
  throw new HttpError(400, 'bad_image', `A picture is a JPEG of at most ${side} pixels a side and 1 MB`);
}

/** Checks JPEG files that a device has sent. The width and height of the picture are read from the file itself. */
import { Type } from 'typebox';
import { MAX_PICTURE_SIDE } from '../../src/community/rules/limits';
import { createInvalidFieldErrorOption } from '../requests/kit/body';
import { HttpError } from '../requests/kit/http-error';

const JPEG_START = Buffer.from([0xff, 0xd8, 0xff]);
const MAX_JPEG_BYTES = 1024 * 1024;
/**
 * A JPEG with more scans than this is refused, because a browser draws the picture again for each scan. A usual
 * progressive JPEG has about ten.
 */
const MAX_SCANS = 100;
const SCAN_MARKER = Buffer.from([0xff, 0xda]);

/** The JPEG markers after which the picture's size is stored: those of baseline, extended and progressive frames. */
const FRAME_MARKERS = new Set([0xffc0, 0xffc1, 0xffc2]);
/** The number of bytes at the start of a JPEG frame that contain its marker, length, precision, height and width. */
const FRAME_HEADER_BYTES = 9;
/**
 * JPEG markers that may come before the picture's size: those of Huffman and quantisation tables, of the restart
 * interval, and of comments.
 */
const TABLE_MARKERS = new Set([0xffc4, 0xffdb, 0xffdd, 0xfffe]);
/** The first of the 16 JPEG markers for application data. */
const APPLICATION_MARKER = 0xffe0;

export const PictureField = Type.Object({ data: Type.String() }, createInvalidFieldErrorOption('bad_image'));

export interface Jpeg {
  bytes: Buffer;
  w: number;
  h: number;
}

export function isJpeg(bytes: Buffer): boolean {
  return bytes.subarray(0, JPEG_START.length).equals(JPEG_START);
}

/**
 * Returns the picture's width and height in pixels from the first frame, as a browser reads them; null if the file is
 * invalid or too large. Only tables and application data may come before this frame, without gaps. Otherwise a file
 * could show this function a small frame and the browser a huge one.
 */
function readSize(bytes: Buffer): { w: number; h: number } | null {
  if (!isJpeg(bytes) || bytes.length > MAX_JPEG_BYTES) return null;
  for (
    let position = 2;
    position + FRAME_HEADER_BYTES <= bytes.length;
    position += 2 + bytes.readUInt16BE(position + 2)
  ) {
    const marker = bytes.readUInt16BE(position);
    if (FRAME_MARKERS.has(marker)) return { h: bytes.readUInt16BE(position + 5), w: bytes.readUInt16BE(position + 7) };
    if (!TABLE_MARKERS.has(marker) && (marker & 0xfff0) !== APPLICATION_MARKER) break;
  }
  return null;
}

/**
 * Whether a JPEG file has more scans than allowed. Counts the markers with which scans begin. Metadata in the file may
 * contain the same bytes, so the count can be too high but never too low.
 */
function hasManyScans(bytes: Buffer): boolean {
  let scans = 0;
  for (
    let position = bytes.indexOf(SCAN_MARKER);
    position >= 0 && scans <= MAX_SCANS;
    position = bytes.indexOf(SCAN_MARKER, position + 2)
  )
    scans++;
  return scans > MAX_SCANS;
}

/**
 * Decodes a JPEG from base64. Throws if the file is invalid or too large. Its size in pixels is limited too, because a
 * small file can contain a picture that fills a browser's memory.
 */
export function parseJpeg(base64: string, maxSidePixels = MAX_PICTURE_SIDE): Jpeg {
  const bytes = Buffer.from(base64, 'base64');
  const { w = 0, h = 0 } = readSize(bytes) ?? {};
  if (Math.min(w, h) > 0 && Math.max(w, h) <= maxSidePixels && !hasManyScans(bytes)) return { bytes, w, h };
  throw new HttpError(400, 'bad_image', `A picture is a JPEG of at most ${maxSidePixels} pixels a side and 1 MB`);
}

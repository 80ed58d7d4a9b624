/** A picture as a device sends it. What it says of its size isn't believed. */
import { imageSize } from 'image-size';
import { Type } from 'typebox';
import { PICTURE_SIDE } from '../../src/community/rules/limits';
import { Refusal } from '../refusal';

const START = Buffer.from([0xff, 0xd8, 0xff]);
const LARGEST = 1024 * 1024;

export const SentPicture = Type.Object({ data: Type.String() }, { refusedAs: 'bad_image' });

export interface Jpeg {
  bytes: Buffer;
  w: number;
  h: number;
}

export function isJpeg(bytes: Buffer): boolean {
  return bytes.subarray(0, START.length).equals(START);
}

function sizeOf(bytes: Buffer): { width: number; height: number } | null {
  try {
    return isJpeg(bytes) && bytes.length <= LARGEST ? imageSize(bytes) : null;
  } catch {
    return null;
  }
}

/** A small file can name a size whose pixels fill a reader's memory, so the header's size is checked too. */
export function readJpeg(base64: string, side = PICTURE_SIDE): Jpeg {
  const bytes = Buffer.from(base64, 'base64');
  const { width: w = 0, height: h = 0 } = sizeOf(bytes) ?? {};
  if (Math.min(w, h) > 0 && Math.max(w, h) <= side) return { bytes, w, h };
  throw new Refusal(400, 'bad_image', `A picture is a JPEG of at most ${side} pixels a side and 1 MB`);
}

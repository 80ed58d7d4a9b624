/**
 * Creates a photo as a phone stores it: turned by 90°, with the rotation, the camera and the location in its Exif data.
 */
import type { Page } from 'playwright-core';

type Tag = readonly [tag: number, type: number, count: number, value: number];
const [TEXT, SHORT, LONG, FRACTION] = [2, 3, 4, 5];

function directory(tags: readonly Tag[]): Buffer {
  const bytes = Buffer.alloc(6 + 12 * tags.length);
  bytes.writeUInt16LE(tags.length);
  for (const [i, [tag, type, count, value]] of tags.entries()) {
    bytes.writeUInt16LE(tag, 2 + 12 * i);
    bytes.writeUInt16LE(type, 4 + 12 * i);
    bytes.writeUInt32LE(count, 6 + 12 * i);
    bytes.writeUInt32LE(value, 10 + 12 * i);
  }
  return bytes;
}

function exif(): Buffer {
  const [placeAt, degreesAt] = [50, 80];
  const body = Buffer.concat([
    Buffer.from('Exif\0\0II*\0\x08\0\0\0', 'latin1'),
    directory([
      [0x010f, TEXT, 4, Buffer.from('Cam\0').readUInt32LE()],
      [0x0112, SHORT, 1, 6],
      [0x8825, LONG, 1, placeAt],
    ]),
    directory([
      [2, FRACTION, 3, degreesAt],
      [4, FRACTION, 3, degreesAt],
    ]),
    Buffer.from(new Uint32Array([59, 1, 30, 1, 0, 1]).buffer),
  ]);
  return Buffer.concat([Buffer.from([0xff, 0xe1, 0, body.length + 2]), body]);
}

/**
 * Returns a JPEG file with a picture of 80 × 40 pixels whose left half is red. Shown upright, the photo has 40 × 80
 * pixels and is red at the top.
 */
export async function createPhonePhoto(page: Page): Promise<Buffer> {
  const data = await page.evaluate(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 80, height: 40 });
    Object.assign(canvas.getContext('2d') ?? {}, { fillStyle: 'red' });
    canvas.getContext('2d')?.fillRect(0, 0, 40, 40);
    return canvas.toDataURL('image/jpeg');
  });
  const jpeg = Buffer.from(data.split(',')[1] ?? '', 'base64');
  return Buffer.concat([jpeg.subarray(0, 2), exif(), jpeg.subarray(2)]);
}

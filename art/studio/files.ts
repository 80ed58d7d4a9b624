// Reads and writes picture files.
import { mkdirSync } from 'node:fs';
import { dirname } from 'node:path';
import sharp, { type Sharp, type WebpOptions } from 'sharp';
import type { Pixels } from './set';

/** A picture in memory: pixels, or the bytes of a PNG or an SVG. */
export type Picture = Pixels | Buffer;

export function openImage(picture: Picture): Sharp {
  if (Buffer.isBuffer(picture)) return sharp(picture);
  return sharp(picture.data, { raw: { width: picture.width, height: picture.height, channels: 4 } });
}

export async function readPixels(source: string | Buffer): Promise<Pixels> {
  const { data, info } = await sharp(source).ensureAlpha().raw().toBuffer({ resolveWithObject: true });
  return { width: info.width, height: info.height, data };
}

/**
 * Writes a WebP file. Transparency is stored without loss unless the options say otherwise. With a `width` the picture
 * is scaled first.
 */
export async function writeWebp(
  path: string,
  picture: Picture,
  { width, ...options }: WebpOptions & { width?: number } = {},
): Promise<void> {
  mkdirSync(dirname(path), { recursive: true });
  const image = width ? openImage(picture).resize({ width }) : openImage(picture);
  const { size } = await image.webp({ quality: 84, alphaQuality: 100, smartSubsample: true, ...options }).toFile(path);
  console.log(`${path}  ${Math.round(size / 1000)} kB`);
}

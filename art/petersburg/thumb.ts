// The theme's picture for the gallery: the finished river under the sky of a white night.
import { join } from 'node:path';
import sharp from 'sharp';
import type { ExpectedFile } from '../studio/set';
import { PETERSBURG_PICTURES } from '../../src/themes/petersburg/pictures';
import { projectToPixels } from '../../src/themes/scene/projection';

export const THUMB: ExpectedFile = { path: 'spb3d/thumb.webp', width: 480, height: 296 };

/** The part of the river's picture that is shown, in its pixels: from the spire to the second column. */
const CROP = { left: 630, top: 56, width: 740, height: 456 };

function backdrop(): Buffer {
  const bank = (projectToPixels(PETERSBURG_PICTURES.neva, [0, 0, -200])[1] - CROP.top) / CROP.height;
  const stops = [
    [0, '#1c2856'],
    [bank * 0.55, '#5d578c'],
    [bank * 0.84, '#c48c9a'],
    [bank, '#f3b48c'],
    [bank, '#d49a98'],
    [1, '#3a3f72'],
  ];
  return Buffer.from(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${CROP.width}" height="${CROP.height}">` +
      `<linearGradient id="sky" x2="0" y2="1">` +
      stops.map(([offset, colour]) => `<stop offset="${offset}" stop-color="${colour}"/>`).join('') +
      `</linearGradient><rect width="100%" height="100%" fill="url(#sky)"/></svg>`,
  );
}

export async function thumb(pictures: string): Promise<Buffer> {
  const city = await sharp(join(pictures, 'spb3d/neva-night.webp')).extract(CROP).png().toBuffer();
  const card = await sharp(backdrop())
    .composite([{ input: city }])
    .png()
    .toBuffer();
  return sharp(card).resize(THUMB.width, THUMB.height).removeAlpha().toBuffer();
}

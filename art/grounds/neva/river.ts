/*
 * Paints the granite wall under the city and the water in front of it. The wall is added to the
 * bank's sheets, its lamps to both the shapes and the lights, and the river then reads those
 * sheets back to build a blurred mirror image, so the wall has to be finished first. The water
 * grows in layers: the floor colour, the mirrored bank, lamp trails at night, and ripples last so
 * that they break up everything beneath them.
 */
import { repeat } from '../../brush/chance';
import { withAlpha } from '../../brush/colour';
import { drawAsLight, drawBlurred, withSettings } from '../../brush/paper';
import { fillBand, fillDisc, HEIGHT, LINE, paintFloor, fillRectangle, WIDTH, type Ground } from '../ground';
import { createBankCanvas, LAMP, copySheet, PALE_WARM, SCALE, type Bank } from './bank';

/** The height of the granite wall along the river. */
export const QUAY = 19;

export function paintQuay({ pen, lights, random, night, by }: Bank): void {
  const top = LINE - QUAY;
  const courses = repeat(4, (course) => top + 2.5 + course * 4.3);
  fillBand(pen, 0, top, WIDTH, QUAY, by('0 #4d4338, .25 #3b352f, 1 #1d1e22', '0 #cbbda8, .3 #bfb09b, 1 #9d9487'));
  courses.forEach((y, course) => {
    // Odd courses start 13 further right, half the smallest stone length of 26, so that joints do
    // not line up from one course to the next. Starting left of zero keeps the edge of the picture
    // from showing a bare strip.
    for (let x = (course % 2) * 13 - 20; x < WIDTH; x += 26 + random() * 5) {
      fillRectangle(
        pen,
        x,
        y,
        0.9,
        4.3,
        night ? withAlpha('#08090c', 0.2 + random() * 0.16) : withAlpha('#5c5040', 0.16 + random() * 0.12),
      );
      if (random() < 0.3) fillRectangle(pen, x + 0.9, y, 24, 4.3, by('rgba(255,220,170,.05)', 'rgba(255,255,255,.1)'));
    }
  });
  for (const y of courses.slice(1)) fillRectangle(pen, 0, y, WIDTH, 0.8, by('rgba(8,9,12,.26)', 'rgba(92,80,64,.2)'));
  fillRectangle(pen, 0, top - 0.6, WIDTH, 1.5, by('rgba(255,224,170,.55)', 'rgba(255,255,255,.85)'));
  fillRectangle(pen, 0, LINE - 1.6, WIDTH, 1.6, by('rgba(6,8,12,.5)', 'rgba(70,62,52,.35)'));
  if (!night) return;
  for (let x = 14; x < WIDTH; x += 37 + random() * 3) {
    // Thins out the lamps in front of the fortress by a little under half. The loop still takes
    // its step after continue, so the spacing of the others is kept.
    if (x > 690 && x < 1090 && random() < 0.45) continue;
    fillRectangle(pen, x - 0.5, top - 12, 1, 12, '#0b0f16');
    fillDisc(pen, x, top - 13, 1.7, LAMP);
    fillDisc(lights, x, top - 13, 2.6, LAMP);
  }
}

function paintCityUpsideDown({ pen, night, by }: Ground, bank: Bank): void {
  const image = createBankCanvas();
  drawBlurred(image, 1.4, () => copySheet(image, bank.pen));
  if (night) drawAsLight(image, () => drawBlurred(image, 3, () => copySheet(image, bank.lights)));
  // Builds the reflection from thin strips, each read from further up the bank as y goes down: at
  // y = 100 the strip comes from 63 above LINE. Moving only 0.62 up for each unit down stretches
  // the image. Strips are 2.2 high at a step of 2, and the overlap hides seams.
  for (let y = 0; y < 430; y += 2) {
    // Two waves of different length shift the strips sideways, and the shift widens with y: the
    // factor is 1 at the bank and 21 at y = 400.
    const ripple = (Math.sin(y * 0.42) + 0.8 * Math.sin(y * 0.19 + 2)) * (1 + y * 0.05);
    withSettings(pen, { globalAlpha: by(0.66, 0.4) * (1 - y / 430) ** 1.25 }, () =>
      pen.drawImage(
        image.canvas,
        0,
        (LINE - 1 - y * 0.62) * SCALE,
        WIDTH * SCALE,
        1.4 * SCALE,
        ripple,
        LINE + y,
        WIDTH,
        2.2,
      ),
    );
  }
}

function paintLampTrails({ pen, random }: Ground): void {
  // Uses the start and step of the lamps in paintQuay with its own random draws, so a change of
  // the lamp spacing belongs in both places.
  for (let x = 14; x < WIDTH; x += 37 + random() * 3) {
    const length = 120 + random() * 240;
    for (let y = 4; y < length; y += 3 + random() * 3) {
      const [left, width] = [1 - y / length, 2 + random() * 6 + y * 0.025];
      fillRectangle(
        pen,
        x - width / 2 + Math.sin(y * 0.3 + x) * 2.2,
        LINE + y,
        width,
        1.3,
        withAlpha(PALE_WARM, 0.34 * left * left + 0.03 * left),
      );
    }
  }
}

export function paintRiver(scene: Ground, bank: Bank): void {
  const { pen, random, night, by } = scene;
  paintFloor(pen, by('0 #3b4c5b, .1 #1c3148, .4 #0e1c2f, 1 #0a1423', '0 #d9dfda, .1 #c3d0d3, .4 #b7c7cd, 1 #aec0c8'));
  paintCityUpsideDown(scene, bank);
  if (night) paintLampTrails(scene);
  repeat(2400, () => {
    // Squaring crowds the ripples towards the far bank, where they are also short and thin; near
    // runs from almost 0 there to almost 1 at the lower edge and drives length, thickness and
    // opacity alike.
    const down = 4 + random() ** 2 * (HEIGHT - LINE - 10);
    const near = down / (HEIGHT - LINE);
    const width = 8 + near * 90 * random();
    const crest = by(withAlpha('#96b2cd', 0.05 * (1 - near * 0.6)), withAlpha('#ffffff', 0.28 * (1 - near * 0.5)));
    const ripple = random.pick([crest, by('rgba(2,6,14,.16)', 'rgba(96,124,140,.09)')]);
    fillRectangle(pen, random() * WIDTH, LINE + down, width, 1 + near * 1.4, ripple);
  });
}

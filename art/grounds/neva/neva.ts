// Petersburg: the Neva with the raised bridge and the fortress.
import { repeat } from '../../brush/chance';
import { withAlpha } from '../../brush/colour';
import { drawAsLight, drawBlurred } from '../../brush/paper';
import { fillGlow } from '../../brush/strokes';
import { addGrain, createGround, LINE, paintSky, fillRectangle, fillBlurredOval, WIDTH, type Ground } from '../ground';
import { createBankCanvas, copySheet, SCALE, type Bank } from './bank';
import { paintBridge } from './bridge';
import { paintCity } from './city';
import { paintQuay, paintRiver, QUAY } from './river';

/**
 * Each entry is a centre x and y followed by the two radii, in the order in which the sky painter
 * unpacks them.
 */
const CLOUDS = [
  [420, 470, 360, 9],
  [760, 436, 420, 8],
  [1120, 486, 330, 8],
  [1000, 398, 300, 6],
  [1700, 452, 460, 9],
  [2200, 410, 380, 8],
  [180, 420, 260, 7],
  [1450, 380, 280, 5],
  [1330, 512, 320, 6],
] as const;

/** The bright band at the northern horizon, behind the fortress, with long thin clouds that are lit from below. */
function paintNorthernSky({ pen, random, night, by }: Ground): void {
  paintSky(
    pen,
    by(
      '0 #070d18, .28 #0c1626, .55 #14263c, .76 #25405a, .9 #3f5a70, 1 #5f7481',
      '0 #aecadd, .35 #c4d8e3, .65 #dbe5e6, .85 #ebe9dc, 1 #f3e5c9',
    ),
  );
  if (night) {
    // Three glows of shrinking size and paler colour are stacked on the horizon, so the light
    // grows towards the middle instead of ending at one visible edge.
    fillGlow(pen, [960, LINE], [1700, 300], '#d9b59a', 0.6, 0);
    fillGlow(pen, [930, LINE], [900, 190], '#ffcf9e', 0.62, 0);
    fillGlow(pen, [900, LINE], [420, 90], '#ffe6c2', 0.5, 0);
    repeat(150, () => {
      // The product of two random numbers crowds the stars near the top: two halves give 0.25 *
      // 360 = 90. Dividing by 380 while y stays below 360 keeps the fading factor above 0.05, so
      // the opacity never turns negative.
      const y = random() * random() * 360;
      const [starlight, size] = [
        withAlpha('#dce8fa', (0.1 + random() * 0.45) * (1 - y / 380)),
        random() < 0.1 ? 1.6 : 1,
      ];
      fillRectangle(pen, random() * WIDTH, y, size, size, starlight);
    });
  } else {
    fillGlow(pen, [900, LINE], [1500, 330], '#fff0cf', 0.85, 0);
    fillGlow(pen, [900, LINE], [600, 210], '#ffe9bd', 0.7, 0);
  }
  for (const [x, y, rx, ry] of CLOUDS) {
    fillBlurredOval(pen, [x, y], [rx, ry], by('#5d7488', '#ffffff'), by(0.26, 0.7), 7);
    // The second, smaller oval lies 5 lower in a warmer colour and leaves the cooler upper rim of
    // the first one uncovered. That is what makes the light seem to come from the horizon.
    fillBlurredOval(pen, [x + 20, y + 5], [rx * 0.8, ry * 0.55], by('#a98f78', '#fff5e2'), by(0.26, 0.6), 7);
  }
}

export function spb(night: boolean): HTMLCanvasElement {
  const scene = createGround(night, 7, SCALE);
  const { pen } = scene;
  paintNorthernSky(scene);
  // The city gets sheets of its own for shapes and for lights, while random and by stay those of
  // the scene. Keeping it off the main canvas lets the river use the bank without the sky behind
  // it.
  const city: Bank = { ...scene, pen: createBankCanvas(), lights: createBankCanvas() };
  paintCity(city);
  // Both sheets are copied with the same QUAY, so windows and flames stay in line with their
  // buildings. The wall is painted after the copy, because it has to cover the foot of the city.
  const bank: Bank = {
    ...scene,
    pen: copySheet(createBankCanvas(), city.pen, QUAY),
    lights: copySheet(createBankCanvas(), city.lights, QUAY),
  };
  paintQuay(bank);
  copySheet(pen, bank.pen);
  // The lights glow a little in the damp air.
  drawAsLight(pen, () => {
    pen.globalAlpha = 0.55;
    // The same lights go on twice, with a tight blur for the core and a wide, weaker one for the
    // haze around it.
    drawBlurred(pen, 5, () => copySheet(pen, bank.lights));
    pen.globalAlpha = 0.4;
    drawBlurred(pen, 16, () => copySheet(pen, bank.lights));
  });
  // The river needs the finished bank, wall and lamps included, since it mirrors those sheets. The
  // bridge comes afterwards and goes straight onto the scene, in front of the water.
  paintRiver(scene, bank);
  paintBridge(scene);
  return addGrain(scene);
}

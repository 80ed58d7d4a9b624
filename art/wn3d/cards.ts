// The two winter scenes, 720 × 330 units: the same clearing on a still night and in a blizzard.
import { createChance, getCloudNoise, noise, repeat, type Chance } from '../brush/chance';
import { ease, withAlpha, mixColours } from '../brush/colour';
import { box, circle, oval, twinkle, type Point } from '../brush/outlines';
import { drawAsLight, drawBlurred, createCanvas, getPixels, type CanvasContext } from '../brush/paper';
import { createDownwardGradient, fillOutline, fillGlow, strokeOutline } from '../brush/strokes';
import { paintCabin, paintDrift, paintFir, paintFirLights, paintMountains, type Weather } from './forest';

export const SCENE = { width: 720, height: 330 };

/**
 * The wind of 0.13 moves a fir's tip sideways by 13 percent of its height. The same weather object
 * also colours the drifts and the cabin, which keeps a scene consistent.
 */
const STILL: Weather = { needles: '#082a30', snow: '#e2efff', snowShade: '#6f93cc', haze: '#28507f', wind: 0 };
const BLIZZARD: Weather = { needles: '#16242f', snow: '#eef4fb', snowShade: '#9fb0c8', haze: '#7f8fa8', wind: 0.13 };

/**
 * Foot and height of each large tree. Both paintClearing and paintFirLights read this list, which
 * is what keeps the lights on their trees.
 */
const GREAT_FIRS: [Point, number][] = [
  [[160, 294], 112],
  [[72, 312], 178],
  [[548, 298], 158],
  [[654, 318], 128],
];

/** Northern lights: a curtain of vertical rays, brightest along its winding lower edge. */
function paintAurora(pen: CanvasContext, hem: number, phase: number, strength: number): void {
  // Bars 1.5 wide are set 0.75 apart, so neighbours overlap by half and the curtain shows no gaps.
  for (let x = -10; x < 730; x += 0.75) {
    const y = hem + 26 * Math.sin(x / 105 + phase) + 9 * Math.sin(x / 39 + 2 * phase) - x * 0.05;
    // The phase is also the second noise coordinate, so two curtains with different phases get
    // different rays as well as different waves.
    const rays = 0.45 + 0.35 * noise(x / 5 + 9, phase) + 0.3 * noise(x / 21 + 9, phase);
    const alpha = strength * rays * ease(540, 300, x) * (0.5 + 0.6 * noise(x / 80 + 3, phase));
    const height = 60 + 60 * rays;
    const colours = ['#8a5cff', '#8a6cff', '#3fb8e0', '#35e0a8', '#7dffb8', '#7dffb8'];
    // The shares match the six colours one to one. The ray starts at nothing, is strongest at the
    // fifth colour and fades out again at the sixth, so the lower edge is bright but not cut off.
    const fading = colours.map((colour, step) => withAlpha(colour, alpha * ([0, 0.16, 0.26, 0.5, 1, 0][step] ?? 0)));
    fillOutline(pen, box(x, y - height, 1.5, height), createDownwardGradient(pen, y - height, y, fading));
  }
}

function paintNightSky(pen: CanvasContext, random: Chance): void {
  // The sky starts 130 units above the scene's top edge, and stars and northern lights extend up
  // there too.
  fillOutline(pen, box(0, -130, 720, 460), createDownwardGradient(pen, 0, 250, ['#050c22', '#0d2148', '#27528a']));
  // The fourth power keeps most stars tiny: a draw of 0.5 gives a radius of 0.31, and only draws
  // near 1 approach 1.25.
  repeat(260, () =>
    fillOutline(
      pen,
      circle(random() * 720, random.between(-120, 200), 0.25 + random() ** 4),
      withAlpha('#ffffff', random.between(0.3, 1)),
    ),
  );
  drawAsLight(pen, () => {
    // The curtains get their own canvas so that they are blurred together as one image. The shift
    // by 130 makes room for heights above zero, and drawing the canvas back at -130 cancels it.
    const curtains = createCanvas(720, 460, 1.5);
    curtains.translate(0, 130);
    paintAurora(curtains, 168, 0.6, 0.5);
    paintAurora(curtains, 112, 2.9, 0.24);
    drawBlurred(pen, 0.8, () => pen.drawImage(curtains.canvas, 0, -130, 720, 460));
    fillGlow(pen, [470, 92], [130, 130], '#a9c6ff', 0.45);
  });
  // The moon's disc follows the glow so that its face stays crisp, and the soft spots go on top of
  // it.
  fillOutline(pen, circle(470, 92, 23), createDownwardGradient(pen, 70, 115, ['#ffffff', '#dbe6fa']));
  drawBlurred(pen, 1, () =>
    fillOutline(
      pen,
      circle(462, 86, 6) + circle(477, 100, 4.5) + circle(479, 83, 3) + circle(463, 102, 2.6),
      '#aabddf66',
    ),
  );
}

/**
 * Works from back to front. Each drift is filled down past the bottom edge, so it buries the feet
 * of what was painted before it, and the order of drifts, small firs, cabin and great firs cannot
 * be changed freely.
 */
function paintClearing(pen: CanvasContext, weather: Weather, random: Chance): void {
  const { snow, snowShade, haze } = weather;
  paintDrift(pen, 248, 5, 1, [mixColours(snowShade, haze, 0.45), haze]);
  // The back row is smaller and hazier. The last height factor is 0.7 in the middle, at x 360, and
  // about 1.65 at the edges, so the trees dip behind the cabin and frame it.
  for (const [y, height, distance] of [
    [250, 22, 0.72],
    [260, 36, 0.5],
  ] as const)
    for (let x = -10; x < 730; x += random.between(5, 15))
      paintFir(
        pen,
        [x, y + random() * 5],
        height * random.between(0.6, 1) * (0.7 + Math.abs(x - 360) / 380),
        distance,
        weather,
        random,
      );
  paintDrift(pen, 266, 5, 3.4, [mixColours(snow, snowShade, 0.4), mixColours(snowShade, haze, 0.4)]);
  paintCabin(pen, [356, 278], 1, weather);
  paintDrift(pen, 298, 7, 5.4, [mixColours(snow, snowShade, 0.25), mixColours(snowShade, haze, 0.35)]);
  for (const [foot, height] of GREAT_FIRS) {
    // The shadow is moved 14 units to the left because the light comes from the right.
    fillGlow(pen, [foot[0] - 14, foot[1]], [height * 0.5, 10], '#10224a', 0.55);
    // The wind also serves as the tree's distance: 0 leaves the firs of the still night without
    // haze, and 0.13 mixes a little into those of the blizzard.
    paintFir(pen, foot, height, weather.wind, weather, random);
    drawBlurred(pen, 2, () =>
      fillOutline(pen, oval(foot[0], foot[1], height * 0.36, height * 0.035), mixColours(snow, snowShade, 0.55)),
    );
  }
}

/**
 * One seeded source runs through sky, trees, lights and snow in turn, so an added draw in an early
 * step alters everything after it. The lights need the finished trees beneath them.
 */
export function paintStillNight(pen: CanvasContext): void {
  const random = createChance(24);
  paintNightSky(pen, random);
  paintMountains(
    pen,
    252,
    [
      [610, 78],
      [110, 70],
      [270, 88],
      [440, 58],
    ],
    ['#a9c8f0', '#2c4c86', '#2c5689'],
  );
  paintClearing(pen, STILL, random);
  for (const [foot, height] of GREAT_FIRS) paintFirLights(pen, foot, height, random);
  repeat(110, () =>
    fillOutline(
      pen,
      circle(random() * 720, random() * 330, 0.4 + random() ** 3 * 1.3),
      withAlpha('#ffffff', random.between(0.3, 0.8)),
    ),
  );
  repeat(26, () =>
    fillOutline(pen, twinkle(random() * 720, random.between(285, 328), random.between(1, 2.6)), '#ffffffcc'),
  );
}

/** Clouds or blown snow: noise stretched along the wind. `density` returns how thick it is at each height. */
function paintVeil(pen: CanvasContext, grey: number, stretch: number, density: (y: number) => number): void {
  // The pixels are built on a separate canvas because putImageData replaces what is there instead
  // of blending. Drawing that canvas onto the picture then respects the veil's transparency.
  const veil = createCanvas(SCENE.width, SCENE.height);
  const image = getPixels(veil);
  // Counts pixels, with four bytes to each. Pixel 721 is x 1, y 1 and starts at byte 2884, which
  // holds only while the canvas is exactly as wide as the scene.
  for (let at = 0; at < image.data.length / 4; at++) {
    const [x, y] = [at % SCENE.width, Math.floor(at / SCENE.width)];
    // Dividing x by a much larger number than y draws the noise out into long bands, and the 0.16
    // makes them sink to the right. Adding `grey` moves each veil to another stretch of noise, so
    // the layers do not repeat each other.
    const thickness = ease(
      0.35,
      0.8,
      getCloudNoise(x / stretch + grey, (y - x * 0.16 + 200) / 42 + noise(x / 110, y / 80)),
    );
    image.data.set([grey - 10, grey, grey + 20, 255 * thickness * density(y)], 4 * at);
  }
  veil.putImageData(image, 0, 0);
  pen.drawImage(veil.canvas, 0, 0);
}

function paintGust(pen: CanvasContext, count: number, size: number, random: Chance): void {
  repeat(count, () => {
    const [x, y, length] = [random.between(-40, 720), random.between(-20, 330), size * random.between(3, 16)];
    // The slope stays between 0.14 and 0.46 and depends only on position, so streaks close
    // together fall alike and the gust seems to swirl.
    const fall = 0.3 + 0.16 * Math.sin(x / 130 + y / 70);
    strokeOutline(
      pen,
      `M${x} ${y}l${length} ${length * fall}`,
      size * random.between(0.5, 1),
      withAlpha('#ffffff', random.between(0.15, 0.65)),
    );
  });
}

/**
 * Two veils go behind the clearing as clouds, and the third goes over it with the gusts, so the
 * trees and cabin sink into the snow.
 */
export function paintBlizzard(pen: CanvasContext): void {
  const random = createChance(24);
  fillOutline(pen, box(0, 0, 720, 330), createDownwardGradient(pen, 0, 250, ['#1e2739', '#44526c', '#8d9cb4']));
  fillGlow(pen, [470, 100], [150, 120], '#dbe6fa', 0.4);
  paintVeil(pen, 38, 120, (y) => 0.9 * ease(210, 20, y));
  paintVeil(pen, 140, 170, (y) => 0.4 * ease(0, 140, y));
  paintClearing(pen, BLIZZARD, random);
  paintVeil(pen, 232, 230, (y) => 0.1 + 0.55 * ease(150, 320, y));
  paintGust(pen, 1100, 0.7, random);
  paintGust(pen, 200, 1.4, random);
  // The nearest streaks, up to 54 units long, are collected on their own canvas so that one blur
  // softens them all and leaves the picture beneath sharp.
  const near = createCanvas(SCENE.width, SCENE.height);
  paintGust(near, 34, 3.4, random);
  drawBlurred(pen, 1.8, () => pen.drawImage(near.canvas, 0, 0));
}

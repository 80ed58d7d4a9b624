/**
 * Pictures of frost as on a window: feathers of ice that grow from a corner. Each pattern results from a fixed sequence
 * of random numbers, so the calls of `random` must not be reordered.
 */
import { addLine, createPicture, rgba, addColourStops, type CanvasContext } from '../../stage/canvas';
import { createXorshiftRandom, type Random } from '../../stage/random';

const SIDE = 260;
const SIXTH = Math.PI / 3;

const PATTERNS = [
  { seed: 7, corner: 'tr', feathers: 5, stars: 5, haze: 0.75 },
  { seed: 1993, corner: 'bl', feathers: 4, stars: 7, haze: 0.75 },
  { seed: 314, corner: 'tl', feathers: 6, stars: 5, haze: 0.9 },
  { seed: 2718, corner: 'br', feathers: 4, stars: 5, haze: 0.75 },
  { seed: 99, corner: 'tr', feathers: 3, stars: 9, haze: 0.55 },
  { seed: 4242, corner: 'bl', feathers: 6, stars: 3, haze: 0.75 },
];

interface Shoot {
  x: number;
  y: number;
  angle: number;
  length: number;
  width: number;
}

function needle(pen: CanvasContext, { x, y, angle, length, width }: Shoot, alpha: number): void {
  pen.globalAlpha = alpha;
  pen.lineWidth = width;
  pen.beginPath();
  addLine(pen, x, y, x + length * Math.cos(angle), y + length * Math.sin(angle));
  pen.stroke();
}

function feather(pen: CanvasContext, random: Random, { x, y, angle, length, width }: Shoot, main: boolean): void {
  const bend = (random() - 0.5) * 0.035;
  const steps = Math.max(6, Math.round(length / 4.2));
  for (let step = 0; step < steps; step++) {
    const way = step / steps;
    const stem = { x, y, angle, length: length / steps, width: width * (1 - 0.6 * way) };
    needle(pen, stem, (1 - 0.75 * way) * (main ? 0.85 : 0.6));
    x += stem.length * Math.cos(angle);
    y += stem.length * Math.sin(angle);
    if ((main || step % 2 === 0) && way > 0.04) {
      const reach = length * (main ? 0.24 : 0.16) * (1 - way) * (0.6 + 0.6 * random());
      for (const side of [-1, 1]) {
        if (random() < 0.12) continue;
        const twig = { x, y, angle: angle + side * (SIXTH + (random() - 0.5) * 0.3), length: reach };
        const thin = Math.max(0.35, 0.45 * width * (1 - way));
        if (main && reach > 14 && random() < 0.35) feather(pen, random, { ...twig, width: 0.55 * width }, false);
        else needle(pen, { ...twig, width: thin }, (1 - way) * (main ? 0.6 : 0.45));
      }
    }
    angle += bend + (random() - 0.5) * 0.05;
  }
}

function rime(pen: CanvasContext, random: Random, rgb: string, light: boolean, haze: number): void {
  pen.fillStyle = addColourStops(pen.createRadialGradient(0, 0, 0, 0, 0, SIDE * haze), [
    [0, rgb, light ? 0.2 : 0.16],
    [0.45, rgb, 0.05],
    [1, rgb, 0],
  ]);
  pen.fillRect(0, 0, SIDE, SIDE);
  pen.fillStyle = rgba(rgb, 1);
  for (let speck = 0; speck < 520; speck++) {
    const far = random() ** 1.8;
    const angle = (random() * Math.PI) / 2;
    pen.globalAlpha = (1 - far) * (0.25 + 0.45 * random());
    pen.fillRect(208 * far * Math.cos(angle), 208 * far * Math.sin(angle), 0.7 + 0.9 * random(), 0.7 + 0.9 * random());
  }
}

function ice(pen: CanvasContext, random: Random, feathers: number, stars: number): void {
  for (let grown = 0; grown < feathers; grown++) {
    const root =
      random() < 0.5
        ? { x: 143 * random(), y: 0, angle: Math.PI * (0.32 + 0.32 * random()) }
        : { x: 0, y: 143 * random(), angle: Math.PI * (0.05 + 0.3 * random()) };
    feather(pen, random, { ...root, length: SIDE * (0.35 + 0.45 * random()), width: 1.3 + 0.7 * random() }, true);
  }
  for (let grown = 0; grown < stars; grown++) {
    const x = 182 * random();
    const y = 182 * random();
    const arm = 3 + 6 * random();
    const alpha = 0.55 + 0.3 * random();
    for (const third of [0, 1, 2]) {
      const angle = third * SIXTH + 0.2 * random();
      const end = { x: x - arm * Math.cos(angle), y: y - arm * Math.sin(angle) };
      needle(pen, { ...end, angle, length: 2 * arm, width: 0.8 }, alpha);
    }
  }
}

/**
 * Draws one frost pattern and returns it as a `url(…)` for a style property, or as "none" if the browser doesn't export
 * the picture.
 */
function createFrostPicture(
  { seed, corner, feathers, stars, haze }: (typeof PATTERNS)[number],
  light: boolean,
): string {
  const rgb = light ? '72, 132, 200' : '226, 242, 255';
  const random = createXorshiftRandom(seed);
  const [right, bottom] = [corner.endsWith('r'), corner.startsWith('b')];
  const frost = createPicture(SIDE, SIDE, (pen) => {
    pen.setTransform(right ? -1 : 1, 0, 0, bottom ? -1 : 1, right ? SIDE : 0, bottom ? SIDE : 0);
    rime(pen, random, rgb, light, haze);
    // The glow is drawn once below all the needles, because blurring thousands of them one by one would block the page.
    const needles = createPicture(SIDE, SIDE, (own) => {
      own.lineCap = 'round';
      own.strokeStyle = rgba(rgb, 1);
      ice(own, random, feathers, stars);
    });
    Object.assign(pen, { globalAlpha: 1, shadowBlur: 2.5, shadowColor: rgba(rgb, light ? 0.35 : 0.55) });
    pen.drawImage(needles, 0, 0);
  });
  try {
    return `url("${frost.toDataURL()}")`;
  } catch {
    return 'none';
  }
}

let madeForLight: boolean | undefined;

/**
 * Draws the six frost patterns and sets them as style properties of the page's root. Nothing happens if they are
 * already drawn for the current light or dark mode, unless `anew` is true.
 */
export function setFrostPatterns(anew = false): void {
  const root = document.documentElement;
  const light = root.dataset['theme'] === 'light';
  if (light === madeForLight && !anew) return;
  madeForLight = light;
  for (const [at, pattern] of PATTERNS.entries())
    root.style.setProperty(`--frost-${at + 1}`, createFrostPicture(pattern, light));
  root.style.setProperty('--frost-a', 'var(--frost-1)');
  root.style.setProperty('--frost-b', 'var(--frost-2)');
}

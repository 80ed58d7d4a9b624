// The texture of the paper, and the paper strips that are thrown from the windows.
import { createChance, noise, repeat, type Chance } from '../brush/chance';
import { withAlpha, mixColours } from '../brush/colour';
import { polygon, polyline, type Point } from '../brush/outlines';
import { halveSize, createCanvas, getPixels, type CanvasContext } from '../brush/paper';
import { fillOutline, strokeOutline } from '../brush/strokes';
import { INK } from './plate';

/**
 * The texture of newspaper: dark and light specks on a transparent background, which fit both light and dark mode. It
 * can be repeated without visible edges.
 */
export function newsprint(size: number): HTMLCanvasElement {
  const pen = createCanvas(size, size);
  const random = createChance(1930);
  const image = getPixels(pen);
  for (let at = 0; at < size * size; at++) {
    const octave = (cells: number): number =>
      noise(((at % size) * cells) / size, (at * cells) / size ** 2, cells) - 0.5;
    // Finer grain weighs more.
    const pulp = 0.22 * octave(8) + 0.3 * octave(32) + 0.45 * octave(128) + 0.6 * octave(256);
    // The alpha moves in steps of 16 and is 80 where `pulp` is 0. A negative result becomes 0,
    // because the pixel array clamps.
    image.data.set([138, 116, 78, 16 * Math.round(5 + 8 * pulp)], 4 * at);
  }
  // This replaces the pixels of the canvas, so the fibres have to be drawn afterwards.
  pen.putImageData(image, 0, 0);
  repeat(900, () => {
    const [x, y, dx, dy] = [random() * size, random() * size, random.between(-11, 11), random.between(-6, 6)];
    const curve = `q${dx / 2 + random.between(-3, 3)} ${dy / 2 + random.between(-3, 3)} ${dx} ${dy}`;
    // Nine copies, one tile apart, let a fibre that leaves at one edge come in at the opposite
    // one. The random values are drawn once, before copying, or the ends would not meet.
    const copies = [-size, 0, size].flatMap((right) =>
      [-size, 0, size].map((down) => `M${x + right} ${y + down}${curve}`),
    );
    strokeOutline(
      pen,
      copies.join(''),
      random.between(0.4, 0.9),
      withAlpha(random.pick(['#4a3a22', '#fff8e6']), random.between(0.3, 0.7)),
    );
  });
  return pen.canvas;
}

const TAPES = ['#f6edd6', '#e8cb7a', '#d9b65a', '#c9a13b', '#b5483a'];

/** A paper strip that falls from above the picture in a loose spiral and shows its darker back at every turn. */
function paintTape(pen: CanvasContext, x: number, length: number, random: Chance): void {
  // The generator is shared, so an added or reordered draw changes the tapes that follow.
  const [colour, drift, coil, turn, phase] = [
    random.pick(TAPES),
    random.between(-0.35, 0.35),
    random.between(7, 19),
    random.between(8, 14),
    random() * 6,
  ];
  // `fall` runs down the strip and `edge` across it; the coil widens from half to one and a half
  // times its size. The ranges above matter: 0.42 × 19 / 8 is just under 1, so the strip never
  // climbs, and its start stays above the picture, at most at 4 + 8 − 16 = −4.
  const place = (fall: number, edge: number): Point => [
    x + drift * fall + 14 * Math.sin(fall / 70 + phase) + coil * (0.5 + fall / length) * Math.sin(fall / turn + phase),
    fall + edge + coil * 0.42 * Math.cos(fall / turn + phase) - 16,
  ];
  // The back is painted in a first pass, so that the front covers it where the strip crosses
  // itself.
  for (const facing of [-1, 1])
    for (let fall = 0; fall < length; fall += 0.7) {
      const toViewer = Math.cos(fall / turn + phase);
      if (toViewer * facing < 0) continue;
      // Pieces are 1 long but follow at 0.7, so they overlap without gaps.
      const piece = polygon([place(fall, -4), place(fall + 1, -4), place(fall + 1, 4), place(fall, 4)]);
      const lit = mixColours(colour, '#5a3a10', facing > 0 ? 0.3 * (1 - toViewer) ** 2 : 0.42);
      fillOutline(pen, piece, lit);
      strokeOutline(pen, piece, 0.6, lit);
      // The ink starts 1.4 earlier to restore the edge that this piece has just painted over.
      for (const edge of [-4, 4])
        strokeOutline(pen, polyline([place(fall - 1.4, edge), place(fall + 1, edge)]), 0.9, INK);
    }
}

export function streamers(width: number, height: number): HTMLCanvasElement {
  const pen = createCanvas(width, height, 2);
  const random = createChance(27);
  repeat(190, () => {
    // The power crowds the scraps toward the top: 0.5 becomes about 0.31.
    const [x, y, size] = [random() * width, random() ** 1.7 * (height - 20), random.between(2.5, 6)];
    const [dx, dy] = [random.between(-size, size), random.between(-size, size)];
    const scrap = `M${x} ${y}l${size} ${dy} ${dx} ${size * 1.2} ${-size} ${-dy}z`;
    fillOutline(pen, scrap, random.pick(TAPES));
    strokeOutline(pen, scrap, 0.6, INK);
  });
  // Tapes follow the scraps and hang in front of them.
  for (let x = 20; x < width; x += random.between(34, 58))
    paintTape(pen, x, random.between(0.25, 0.95) * height, random);
  return halveSize(pen).canvas;
}

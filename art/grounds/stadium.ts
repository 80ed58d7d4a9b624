// Football: two tiers under a thin roof, floodlights, and a pitch mown toward one vanishing point.
import oswaldCyrillic from '@fontsource/oswald/files/oswald-cyrillic-700-normal.woff2';
import oswaldLatin from '@fontsource/oswald/files/oswald-latin-700-normal.woff2';
import { repeat } from '../brush/chance';
import { withAlpha, mixColours } from '../brush/colour';
import { drawAsLight, withSettings } from '../brush/paper';
import { fillGlow } from '../brush/strokes';
import {
  fillDisc,
  createGradient,
  addGrain,
  createGround,
  HEIGHT,
  LINE,
  paintFloor,
  paintSky,
  fillRectangle,
  strokeLine,
  fillPolygon,
  fillBlurredOval,
  WIDTH,
  type Ground,
} from './ground';

/**
 * Paints a football ground on one canvas from back to front: sky, daytime clouds, stands,
 * floodlight masts, boards, pitch and at last the grain. `football` makes the scene and hands it
 * to the painters, which share its pen and its random source. A random call added in one of them
 * therefore shifts the values that later ones get. In `by` the night value comes first and the day
 * value second.
 */
const CROWD = ['#e9efe6', '#c6f432', '#7d9a8a', '#d8dfe2', '#3d5c4c', '#f0c9a4', '#98b93a'];

function paintTier(
  { pen, random, night, by }: Ground,
  top: number,
  bottom: number,
  density: number,
  light: number,
): void {
  for (let y = top; y < bottom; y += 4.2) {
    // The rows grow brighter downward: in the upper tier, 452 to 498 with light 0.55, the share
    // rises from 0 to 42 / 46 * 0.55, about 0.5, in the eleventh row. That row ends at 498.2, just
    // past `bottom`, and the strip that `paintStand` paints next covers the excess.
    const share = ((y - top) / (bottom - top)) * light;
    fillRectangle(
      pen,
      0,
      y,
      WIDTH,
      4.2,
      by(mixColours('#0a1c14', '#17352a', share), mixColours('#7f9b90', '#a9bfb2', share)),
    );
    // A step of at least 3.6 keeps the people, 1.9 wide, apart, and the random start and steps
    // keep the rows from lining up.
    for (let x = random() * 4; x < WIDTH; x += 3.6 + random() * 1.3) {
      if (random() > density) continue;
      const shirt = withAlpha(random.pick(CROWD), night ? 0.14 + random() * 0.42 * light : 0.35 + random() * 0.5);
      fillRectangle(pen, x, y + random(), 1.9, 2.5, shirt);
    }
  }
}

function paintStand(scene: Ground): void {
  const { pen, night, by } = scene;
  paintTier(scene, 452, 498, 0.82, 0.55);
  fillRectangle(pen, 0, 498, WIDTH, 5, by('#050d09', '#dfe8e0'));
  paintTier(scene, 504, 548, 0.88, 0.95);
  fillRectangle(pen, 0, 446, WIDTH, 6, by('#050c09', '#f4f7f2'));
  for (let x = 20; x < WIDTH; x += 118)
    fillPolygon(pen, `${x},446 ${x + 4},446 ${x + 36},424 ${x + 33},423`, by('#0f2419', '#d9e2dc'));
  fillRectangle(pen, 0, 421, WIDTH, 3.4, by('#18362a', '#ffffff'));
  if (night) for (let x = 8; x < WIDTH; x += 22) fillDisc(pen, x, 450.5, 1.1, 'rgba(240,255,240,.85)');
}

function paintMast({ pen, night, by }: Ground, x: number, top: number, size: number): void {
  fillPolygon(
    pen,
    `${x - 2.2 * size},452 ${x + 2.2 * size},452 ${x + 1.2 * size},${top} ${x - 1.2 * size},${top}`,
    by('#0c1c14', '#8fa097'),
  );
  const bank = [x, top - 10 * size] as const;
  pen.save();
  pen.translate(...bank);
  pen.rotate(-0.05);
  pen.scale(size, size);
  fillRectangle(pen, -23, -13.5, 46, 27, by('#13271c', '#b7c4bc'));
  // Six columns and four rows, centred on the panel: lamp 0 lands at about (-19.2, -10.1) and lamp
  // 23 at (19.2, 10.1).
  repeat(24, (lamp) =>
    fillDisc(
      pen,
      (((lamp % 6) - 2.5) * 46) / 6,
      ((Math.floor(lamp / 6) - 1.5) * 27) / 4,
      2.5,
      by('#fbfff4', '#f4f8f4'),
    ),
  );
  // The glows and the beam use canvas coordinates, so the shift, turn and scale must be undone
  // first.
  pen.restore();
  if (!night) return;
  drawAsLight(pen, () => {
    fillGlow(pen, bank, [120 * size, 92 * size], '#dff5d8', 0.62);
    fillGlow(pen, bank, [330 * size, 230 * size], '#9fd6b0', 0.2);
    const beam = createGradient(pen, [x, top], [x - 150 * size, LINE], '0 rgba(214,245,214,.2), 1 rgba(214,245,214,0)');
    fillPolygon(
      pen,
      `${x - 20 * size},${top} ${x + 20 * size},${top} ${x + 40 * size},${LINE} ${x - 330 * size},${LINE}`,
      beam,
    );
  });
}

async function paintBoards({ pen, by }: Ground): Promise<void> {
  // Canvas text is drawn with the fonts that are ready at that moment and is not redrawn later, so
  // both must load before the first `fillText`. A failed load rejects the promise, and that of
  // `football` with it.
  document.fonts.add(await new FontFace('Boards', `url(${oswaldLatin})`).load());
  document.fonts.add(await new FontFace('Boards Cyrillic', `url(${oswaldCyrillic})`).load());
  fillRectangle(pen, 0, 548, WIDTH, 12, by('#030806', '#1c3b2a'));
  const lettering = { font: '9.5px Boards, "Boards Cyrillic"', textBaseline: 'middle' } as const;
  for (let x = 16; x < WIDTH; x += 288) {
    withSettings(pen, { ...lettering, fillStyle: '#ffffff' }, () => pen.fillText('ДНЕВНИК ИНВЕСТОРА', x, 554.5));
    withSettings(pen, { ...lettering, fillStyle: by('#c6f432', '#d7ff52') }, () =>
      pen.fillText('JOVIMAR', x + 160, 554.5),
    );
  }
}

/**
 * Path and stroke width: lines lower on the canvas, and so nearer, are thicker, from 1.6 at 570 to
 * 2.6 at 668.
 */
const MARKINGS = [
  ['M0 570H2600', 1.6],
  ['M640 600H1120', 2],
  ['M716 570 640 600M1044 570 1120 600', 1.8],
  ['M180 668H1580', 2.6],
  ['M470 570 180 668M1290 570 1580 668', 2.2],
] as const;

function paintPitch({ pen, by }: Ground): void {
  const [vanishX, vanishY] = [880, 430];
  // Carries a line from the vanishing point through its place on LINE down to the lower edge of
  // the canvas. The vanishing point must lie above LINE for this.
  const spread = (HEIGHT - vanishY) / (LINE - vanishY);
  const near = (x: number): number => vanishX + (x - vanishX) * spread;
  for (let stripe = -44; stripe < 44; stripe++) {
    const x = vanishX + stripe * 74;
    // For negative odd stripes the remainder is -1, which still counts as true, so the two greens
    // alternate on both sides of zero.
    const green = stripe % 2 ? by('#0e3a22', '#5fa764') : by('#124629', '#6db570');
    fillPolygon(pen, `${x},${LINE} ${x + 74},${LINE} ${near(x + 74)},${HEIGHT} ${near(x)},${HEIGHT}`, green);
  }
  paintFloor(
    pen,
    by(
      '0 rgba(170,235,180,.2), .12 rgba(10,40,24,.1), .5 rgba(3,16,10,.62), 1 rgba(2,10,6,.86)',
      '0 rgba(255,255,255,.14), .5 rgba(255,255,255,.28), 1 rgba(233,242,234,.6)',
    ),
  );
  for (const [line, width] of MARKINGS)
    strokeLine(pen, line, width, by('rgba(240,250,240,.72)', 'rgba(255,255,255,.9)'));
  const net = by('rgba(240,250,244,.3)', 'rgba(255,255,255,.6)');
  for (let x = 812; x <= 948; x += 6.8) strokeLine(pen, `M${x} 522 ${816 + (x - 812) * 0.94} 562`, 0.7, net);
  for (let y = 522; y < 566; y += 5.5) strokeLine(pen, `M812 ${y}H948`, 0.7, net);
  withSettings(pen, { lineJoin: 'round' }, () => strokeLine(pen, 'M811 571V520H949V571', 3, '#ffffff'));
}

export async function football(night: boolean): Promise<HTMLCanvasElement> {
  const scene = createGround(night, 21);
  const { pen, by } = scene;
  paintSky(pen, by('0 #040b0a, .5 #08190f, 1 #123022', '0 #a9cfe0, .6 #cfe3e4, 1 #e8f0e4'));
  if (!night) {
    fillBlurredOval(pen, [500, 410], [330, 16], '#ffffff', 0.7);
    fillBlurredOval(pen, [1250, 380], [420, 20], '#ffffff', 0.7);
    fillBlurredOval(pen, [2000, 430], [360, 16], '#ffffff', 0.6);
  }
  paintStand(scene);
  paintMast(scene, 946, 330, 1);
  paintMast(scene, 176, 350, 0.8);
  paintMast(scene, 1490, 324, 1.05);
  paintMast(scene, 2210, 340, 1);
  await paintBoards(scene);
  // The goal rises to 520 and its net overlaps the boards at 548 to 560, so the pitch has to
  // follow the boards.
  paintPitch(scene);
  return addGrain(scene);
}

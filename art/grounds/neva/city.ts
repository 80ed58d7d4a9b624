// The far bank from left to right: low palaces behind the portfolio's total, the fortress, the Spit of Vasilyevsky
// Island, the cathedral, the Admiralty.
import { mixColours } from '../../brush/colour';
import { fillOutline } from '../../brush/strokes';
import { fillDisc, createGradient, LINE, fillRectangle, fillPolygon, fillOval, WIDTH } from '../ground';
import { getGoldColour, STONE, WARM, type Bank } from './bank';
import { paintColonnade, paintDome, paintFacade, paintSpire, paintTrees, paintTurret } from './buildings';

/**
 * by takes the night value first and the day value second, as the dark and light lists here show;
 * swapping them would put night walls under a day sky. The colour is picked anew on each call, so
 * neighbouring houses can differ.
 */
const anyPlaster = ({ random, by }: Bank): string =>
  random.pick(
    by(['#141f30', '#18222f', '#1a212c', '#121d2e'], ['#e3c98e', '#d9c3a0', '#cfd3c4', '#e0b98d', '#e9dcbf']),
  );

/**
 * Lays one unbroken row of flat silhouettes from just outside the left edge to WIDTH. The loop
 * header has no increment: x moves on by the width drawn, so step must be above zero or the loop
 * would not end. With a step of 46 and random() between 0 and 1, a house is about 28 to 87 wide.
 */
function paintRoofsInMist({ pen, random }: Bank, colour: string, lowest: number, highest: number, step: number): void {
  for (let x = -20; x < WIDTH;) {
    const [width, height] = [step * (0.6 + random() * 1.3), random.between(lowest, highest)];
    const top = LINE - height;
    // The extra unit of width tucks each house under the next one, so no hairline of sky shows
    // between them.
    fillRectangle(pen, x, top, width + 1, height, colour);
    if (random() < 0.4) fillRectangle(pen, x + width * 0.3, top - 5, 2.5, 6, colour);
    if (random() < 0.07) {
      // A half circle 16 wide, sitting on the middle of the roof. The thin bar after it runs from
      // 17 to 5 above the roof and so ends inside the dome, which rises only 8.
      fillOutline(pen, `M${x + width / 2 - 8} ${top}a8 8 0 0 1 16 0`, colour);
      fillRectangle(pen, x + width / 2 - 0.7, top - 17, 1.4, 12, colour);
    }
    x += width;
  }
}

function paintPalaces(bank: Bank): void {
  const { pen, random, by } = bank;
  // Houses stand wall to wall, with a gap of 6 after about one in five. Only the start is held
  // below 640, so the last house can reach to nearly 760; the fortress is painted later and covers
  // what runs into it.
  for (let x = -10; x < 640;) {
    const [width, height] = [46 + random() * 74, 24 + random() * 22];
    paintFacade(bank, x, width, height, {
      colour: anyPlaster(bank),
      flood: 0.2 + random() * 0.35,
      awake: 0.28,
      roof: 4 + random() * 3,
    });
    x += width + (random() < 0.2 ? 6 : 0);
  }
  // This palace goes over the random row and is built around x = 381: 318 + 126/2, 350 + 62/2 and
  // the tip of the gable all land there. The gable's points are absolute numbers, so it will not
  // follow if the facade is moved or LINE changes.
  paintFacade(bank, 318, 126, 50, { colour: by('#1b2431', '#ecd7a0'), flood: 0.55, floors: 3 });
  paintColonnade(bank, 350, 62, 44, 30, 9);
  fillPolygon(pen, '346,510 381,498 416,510', by(mixColours(STONE, WARM, 0.5), '#fff7e6'));
  paintTrees(bank, 600, 90, 26);
}

/**
 * The sides lean in by 7 at the top. The calls in paintFortress let neighbours overlap at the foot
 * for that reason: the first wall ends at 820 and the second begins at 806, so their top edges
 * meet at exactly 813.
 */
function paintBastion({ pen, by }: Bank, left: number, right: number, height: number): void {
  const top = LINE - height;
  const brick = createGradient(pen, [0, top], [0, LINE], by('0 #4b3a30, 1 #a86f3c', '0 #c59f82, 1 #b58a6c'));
  fillPolygon(pen, `${left},${LINE} ${left + 7},${top} ${right - 7},${top} ${right},${LINE}`, brick);
  fillRectangle(pen, left + 6, top, right - left - 12, 1.3, by('rgba(255,214,150,.5)', 'rgba(255,255,255,.6)'));
  // The slots keep 18 clear of both feet, which leaves them inside the sloping sides. For the wall
  // from 680 to 820 they start at 698 and end with the one at 800.
  for (let x = left + 18; x < right - 18; x += 17) fillRectangle(pen, x, top + 6, 3, 3.5, 'rgba(10,10,14,.35)');
}

function paintFortress(bank: Bank): void {
  const { pen, by } = bank;
  paintTrees(bank, 690, 390, 30);
  paintFacade(bank, 770, 70, 34, { colour: by('#221f22', '#e8c98c'), flood: 0.5, floors: 2 });
  paintFacade(bank, 930, 96, 32, { colour: by('#221f22', '#e3bd86'), flood: 0.5, floors: 2 });
  const roofColour = by('#1c2a33', '#8ea29c');
  paintFacade(bank, 842, 74, 50, {
    colour: by('#2c2620', '#ecc981'),
    flood: 0.9,
    floors: 1,
    bay: 11,
    awake: 0.1,
    roof: 12,
    roofColour,
  });
  // The three tiers share the axis x = 881: 868 + 26/2, 871 + 20/2 and 873.5 + 15/2. The openings,
  // dome, spire and angel below use the same axis as fixed numbers, so moving the tower means
  // changing all of them together.
  paintTurret(bank, 868, 26, 72, 24);
  paintTurret(bank, 871, 20, 92, 20);
  paintTurret(bank, 873.5, 15, 108, 16);
  fillOutline(pen, 'M877 474h4v9h-4zM884 474h4v9h-4zM878.5 456h5v8h-5z', 'rgba(16,10,6,.65)');
  paintDome(bank, 881, 108, 7, getGoldColour(bank), 0.8);
  paintSpire(bank, 881, 116, 2.7, 112);
  const angel = mixColours(getGoldColour(bank), '#ffffff', 0.4);
  fillOutline(pen, 'M880.4 324h1.2v9h-1.2zM877.8 327h6.4v1.1h-6.4z', angel);
  fillDisc(pen, 881, 334, 1.9, angel);
  paintDome(bank, 858, 62, 5.5, by('#31505a', '#7f9a94'));
  paintBastion(bank, 680, 820, 19);
  paintBastion(bank, 806, 968, 23);
  paintBastion(bank, 952, 1096, 18);
}

function paintRostralColumn({ pen, lights, night, by }: Bank, x: number): void {
  const terracotta = createGradient(pen, [x - 5, 0], [x + 5, 0], by('0 #b0633c, 1 #40231a', '0 #c8795a, 1 #93503c'));
  fillRectangle(pen, x - 4.5, LINE - 96, 9, 92, terracotta);
  fillRectangle(pen, x - 9, LINE - 9, 18, 9, terracotta);
  // Each prow is 26 wide at the top and narrows to 12 at its lower edge, 7 further down, which
  // makes it stick out on both sides of the shaft.
  for (const prow of [85, 65, 45, 27]) fillOutline(pen, `M${x - 13} ${LINE - prow}h26l-7 7h-12z`, terracotta);
  fillRectangle(pen, x - 6, LINE - 101, 12, 4, terracotta);
  if (!night) return;
  fillOval(pen, [x, LINE - 107], [3, 6], '#ffcf7a');
  // The flame is painted twice: as a shape on pen and as a spot on the separate lights sheet,
  // which spb later blurs into a glow. By day the function has already returned and neither
  // exists.
  fillDisc(lights, x, LINE - 107, 5, '#ffb85a');
}

function paintSpit(bank: Bank): void {
  const { random, by } = bank;
  // Starts at 1090, just inside the fortress wall that ends at 1096, so no gap opens between the
  // two groups. The landmarks below are painted over this row and must stay after it.
  for (let x = 1090; x < WIDTH;) {
    const [width, height] = [52 + random() * 84, 28 + random() * 22];
    paintFacade(bank, x, width, height, {
      colour: anyPlaster(bank),
      flood: 0.25 + random() * 0.35,
      awake: 0.3,
      roof: 4 + random() * 3,
    });
    x += width + (random() < 0.15 ? 8 : 0);
  }
  paintFacade(bank, 1150, 128, 46, { colour: by('#2b2925', '#f1e6cc'), flood: 0.8, floors: 1, bay: 14, awake: 0.1 });
  paintColonnade(bank, 1152, 124, 40, 38, 17);
  // The columns stand 88 to either side of x = 1214, which is also the middle of the facade (1150
  // + 128/2) and of the colonnade (1152 + 124/2).
  for (const x of [1126, 1302]) paintRostralColumn(bank, x);
  paintFacade(bank, 1395, 120, 40, { colour: by('#1c3039', '#a9c9cb'), flood: 0.6 });
  paintTurret(bank, 1446, 18, 66, 26);
  paintTurret(bank, 1449, 12, 82, 16);
  paintDome(bank, 1455, 82, 7, by('#3c5a60', '#8aa6a4'));
}

function paintCathedralAndAdmiralty(bank: Bank): void {
  const { by } = bank;
  paintFacade(bank, 1700, 120, 56, { colour: by('#2b2723', '#d9cdb6'), flood: 0.7, floors: 1, bay: 13, awake: 0.1 });
  paintTurret(bank, 1738, 44, 84, 28, 0.8);
  paintColonnade(bank, 1739, 42, 82, 24, 9);
  paintDome(bank, 1760, 84, 21, getGoldColour(bank));
  paintSpire(bank, 1760, 114, 2.4, 22);
  // The small domes sit 48 to either side of the main axis at 1760, and their height of 56 is the
  // height of the facade, so the three values change together.
  for (const x of [1712, 1808]) paintDome(bank, x, 56, 7, getGoldColour(bank));
  paintFacade(bank, 1990, 230, 34, { colour: by('#2d2718', '#f0cd74'), flood: 0.7 });
  paintTurret(bank, 2092, 26, 58, 26);
  paintColonnade(bank, 2090, 30, 56, 18, 7);
  paintDome(bank, 2105, 58, 8, by('#3b4a44', '#a8b29a'), 0.8);
  paintSpire(bank, 2105, 68, 2.6, 70);
}

/**
 * Paints from back to front, because whatever comes later covers what is there. The two misty rows
 * go first: the rear one is taller and closer to the sky in tone, the second lower and darker,
 * which gives depth before the detailed buildings start.
 */
export function paintCity(bank: Bank): void {
  paintRoofsInMist(bank, bank.by('#20364c', '#c3cbcb'), 20, 44, 46);
  paintRoofsInMist(bank, bank.by('#182a3f', '#b4bfc2'), 14, 34, 34);
  paintPalaces(bank);
  paintFortress(bank);
  paintSpit(bank);
  paintCathedralAndAdmiralty(bank);
}

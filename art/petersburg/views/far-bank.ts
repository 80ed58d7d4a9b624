// The panorama across the river. The landmarks are closer together than in reality and the roofs between them are low,
// because the overview shows only a narrow band above the water.
import { buildHouse } from '../kit/house';
import { buildPortico, spaceEvenly } from '../kit/ornament';
import { buildStreetLamp, buildTree } from '../kit/street';
import { EARTH, GREEN_ROOF, PASTELS, createPlaster, QUAY, RIVER, createLampLight } from '../kit/surfaces';
import { buildTerrace } from '../kit/terrace';
import { buildAdmiralty } from '../landmarks/admiralty';
import { buildBastion, buildBellTower, buildGate, buildNave, buildRampart } from '../landmarks/fortress';
import { buildIsaac } from '../landmarks/isaac';
import { buildExchange, buildKunstkamera, buildRostralColumn } from '../landmarks/spit';
import { buildWinterPalace } from '../landmarks/winter-palace';
import type { Pair, Site } from '../tracer/site';
import { LAMP_HEADS } from '../../../src/themes/petersburg/pictured/anchors';

/**
 * Height of the ground on the far bank. The river's surface is at 0.
 */
const STREET = 1.7;

function buildEmbankment(site: Site): void {
  // The water ends at z −201, exactly where the higher ground begins. The quay wall, from −201.5
  // to −200, hides the step between them.
  site.floor(RIVER, [-900, 900], 0, [-201, 60]);
  site.floor(EARTH, [-1600, 1600], STREET, [-1200, -201]);
  // Forty-two pieces of 20 cover −420 to 420. The wall starts at −1, below the water, so that no
  // gap shows at the waterline, and its top at 2.4 is a parapet 0.7 above the street. The ledge
  // and the post at the start of a piece stand out 0.2 and 0.15 from the wall.
  for (let x = -420; x < 420; x += 20) {
    site.box(QUAY, [x, x + 20], [-1, 2.4], [-201.5, -200]);
    site.box(QUAY, [x, x + 20], [1.5, 1.75], [-201, -199.8]);
    site.box(QUAY, [x, x + 1], [-1, 2.65], [-201, -199.85]);
  }
  // Lamp heads are listed as x, height, z in the list that is shared with the app, so the posts
  // have to follow it. Two extra lights stand 3.5 in front of a post, one beside it with strength
  // 1.6 and one 13 to the right with strength 1.
  for (const [x, head, z] of LAMP_HEADS.neva) {
    site.at({ x, z }, () => buildStreetLamp(site, { foot: STREET, head, scale: 1.5, strength: 0.8 }));
    for (const aside of [0, 13]) site.lamp([x + aside, 2.2, z + 3.5], createLampLight(aside ? 1 : 1.6), 4.5);
  }
}

/**
 * The number of trees follows from their height: a grove from −108 to −80 with height 15 gives 28
 * / 8.25, rounded up to 4, plus 1, so 5 trees. Taller trees are spaced more widely.
 */
function buildGrove(site: Site, [from, to]: Pair, z: number, height: number): void {
  const { dice } = site;
  for (const x of spaceEvenly(from, to, Math.ceil((to - from) / (height * 0.55)) + 1))
    site.at({ x: x + dice.between(-1.5, 1.5), y: STREET - 1, z: z + dice.between(-4, 4) }, () => {
      buildTree(site, height * dice.between(0.8, 1.15), 0.045);
      if (dice.chance(0.6)) site.lamp([0, 4, height * 0.65], createLampLight(1.1), 5);
    });
}

/**
 * The parts overlap in depth. The front rampart at z −300 hides the feet of the trees at −322 and
 * of the buildings further back. The bastion at x −262 stands in the gap that the two ramparts
 * leave between −280 and −225.
 */
function buildFortress(site: Site): void {
  site.at({ x: -150, z: -370 }, () => {
    buildBellTower(site);
    buildNave(site);
  });
  site.at({ z: -300, y: 0.6 }, () => {
    buildRampart(site, [-225, -84]);
    site.at({ x: -121 }, () => buildGate(site));
  });
  site.at({ x: -262, z: -330 }, () => buildBastion(site));
  site.at({ z: -335 }, () => buildRampart(site, [-380, -280]));
  site.at({ z: -345, y: 3 }, () => buildTerrace(site, [-250, -165], { storeys: [3, 3], flood: 0.7, first: 8 }));
  buildGrove(site, [-108, -80], -322, 15);
  buildGrove(site, [-205, -180], -322, 17);
  buildGrove(site, [-440, -290], -360, 16);
}

/**
 * The portico depends on the storeys: it begins at 4, on top of the ground floor, and ends at 4 +
 * 4.4 + 3 = 11.4, the height of the wall. A change to a storey's height must be repeated there.
 */
function buildWarehouse(site: Site): void {
  const wall = createPlaster(PASTELS.yellow);
  const storeys = [
    { height: 4, hood: 'arch' },
    { height: 4.4, hood: 'shelf' },
    { height: 3, hood: 'frame' },
  ] as const;
  buildHouse(site, { length: 44, depth: 16, storeys, wall, roof: GREEN_ROOF, flood: 1, ends: true });
  buildPortico(site, { columns: 6, width: 17, heights: [4, 11.4], depth: 3, field: wall, light: createLampLight(1.5) });
}

function buildSpit(site: Site): void {
  for (const x of [-28, 72]) site.at({ x, z: -214 }, () => buildRostralColumn(site));
  site.at({ x: 26, z: -262, scale: [0.88, 0.8, 0.8] }, () => buildExchange(site));
  // The warehouses stand 50 to the left and right of the exchange at x 26.
  for (const x of [-24, 76]) site.at({ x, y: STREET, z: -282, scale: 0.82 }, () => buildWarehouse(site));
  site.at({ x: 117, y: STREET, z: -268, scale: [0.74, 0.66, 0.6] }, () => buildKunstkamera(site));
  buildGrove(site, [-19, -9], -232, 8);
  buildGrove(site, [52, 64], -232, 8);
  buildGrove(site, [-62, -44], -236, 10);
}

function buildSouthBank(site: Site): void {
  // St Isaac's cathedral is placed lower and flattened. Its dome is then visible in the narrow band, and the
  // perspective doesn't distort it this far from the picture's middle.
  site.at({ x: 385, z: -660, y: -13, scale: [1, 0.74, 0.55] }, () => buildIsaac(site));
  // The scale also applies to the terrace's range, so 225 to 335 becomes 157.5 to 234.5 in the
  // view. The same holds for the first row of the hinterland.
  site.at({ y: STREET, z: -330, scale: 0.7 }, () =>
    buildTerrace(site, [225, 335], { storeys: [2, 2], flood: 1.6, first: 1 }),
  );
  site.at({ x: 266, y: STREET, z: -345, scale: [0.76, 0.76, 0.45] }, () => buildAdmiralty(site, 42));
  site.at({ x: 304, y: STREET, z: -262, scale: 0.85 }, () => buildWinterPalace(site, 130));
  buildGrove(site, [128, 136], -250, 7);
  buildGrove(site, [174, 184], -262, 9);
  buildGrove(site, [222, 240], -262, 10);
}

/** The rest of the city: rows of houses that disappear in the haze. */
function buildHinterland(site: Site): void {
  // With the scale of 0.75 this row reaches from −112.5 to 202.5. The two rows behind it begin
  // further out, at −230 and 365, and have less flood light.
  site.at({ y: STREET, z: -420, scale: 0.75 }, () =>
    buildTerrace(site, [-150, 270], { storeys: [3, 5], flood: 0.5, first: 3 }),
  );
  site.at({ y: STREET, z: -540 }, () => buildTerrace(site, [-760, -230], { storeys: [4, 5], flood: 0.3 }));
  site.at({ y: STREET, z: -520 }, () => buildTerrace(site, [365, 720], { storeys: [4, 5], flood: 0.2, first: 5 }));
}

/**
 * Both the neva view and the bridge view call this, so a change here alters the pictures of both.
 */
export function buildFarBank(site: Site): void {
  buildEmbankment(site);
  buildFortress(site);
  buildSpit(site);
  buildSouthBank(site);
  buildHinterland(site);
}

// The panorama across the river. The landmarks are closer together than in reality and the roofs between them are low,
// because the overview shows only a narrow band above the water.
import { house } from '../kit/house';
import { portico, spread } from '../kit/ornament';
import { streetLamp, tree } from '../kit/street';
import { EARTH, GREEN_ROOF, PASTELS, plaster, QUAY, RIVER, warm } from '../kit/surfaces';
import { terrace } from '../kit/terrace';
import { admiralty } from '../landmarks/admiralty';
import { bastion, bellTower, gate, nave, rampart } from '../landmarks/fortress';
import { isaac } from '../landmarks/isaac';
import { exchange, kunstkamera, rostralColumn } from '../landmarks/spit';
import { winterPalace } from '../landmarks/winter-palace';
import type { Pair, Site } from '../tracer/site';
import { LAMP_HEADS } from '../../../src/themes/petersburg/pictured/anchors';

const STREET = 1.7;

function embankment(site: Site): void {
  site.floor(RIVER, [-900, 900], 0, [-201, 60]);
  site.floor(EARTH, [-1600, 1600], STREET, [-1200, -201]);
  for (let x = -420; x < 420; x += 20) {
    site.box(QUAY, [x, x + 20], [-1, 2.4], [-201.5, -200]);
    site.box(QUAY, [x, x + 20], [1.5, 1.75], [-201, -199.8]);
    site.box(QUAY, [x, x + 1], [-1, 2.65], [-201, -199.85]);
  }
  for (const [x, head, z] of LAMP_HEADS.neva) {
    site.at({ x, z }, () => streetLamp(site, { foot: STREET, head, scale: 1.5, strength: 0.8 }));
    for (const aside of [0, 13]) site.lamp([x + aside, 2.2, z + 3.5], warm(aside ? 1 : 1.6), 4.5);
  }
}

function grove(site: Site, [from, to]: Pair, z: number, height: number): void {
  const { dice } = site;
  for (const x of spread(from, to, Math.ceil((to - from) / (height * 0.55)) + 1))
    site.at({ x: x + dice.between(-1.5, 1.5), y: STREET - 1, z: z + dice.between(-4, 4) }, () => {
      tree(site, height * dice.between(0.8, 1.15), 0.045);
      if (dice.chance(0.6)) site.lamp([0, 4, height * 0.65], warm(1.1), 5);
    });
}

function fortress(site: Site): void {
  site.at({ x: -150, z: -370 }, () => {
    bellTower(site);
    nave(site);
  });
  site.at({ z: -300, y: 0.6 }, () => {
    rampart(site, [-225, -84]);
    site.at({ x: -121 }, () => gate(site));
  });
  site.at({ x: -262, z: -330 }, () => bastion(site));
  site.at({ z: -335 }, () => rampart(site, [-380, -280]));
  site.at({ z: -345, y: 3 }, () => terrace(site, [-250, -165], { storeys: [3, 3], flood: 0.7, first: 8 }));
  grove(site, [-108, -80], -322, 15);
  grove(site, [-205, -180], -322, 17);
  grove(site, [-440, -290], -360, 16);
}

function warehouse(site: Site): void {
  const wall = plaster(PASTELS.yellow);
  const storeys = [
    { height: 4, hood: 'arch' },
    { height: 4.4, hood: 'shelf' },
    { height: 3, hood: 'frame' },
  ] as const;
  house(site, { length: 44, depth: 16, storeys, wall, roof: GREEN_ROOF, flood: 1, ends: true });
  portico(site, { columns: 6, width: 17, heights: [4, 11.4], depth: 3, field: wall, light: warm(1.5) });
}

function spit(site: Site): void {
  for (const x of [-28, 72]) site.at({ x, z: -214 }, () => rostralColumn(site));
  site.at({ x: 26, z: -262, scale: [0.88, 0.8, 0.8] }, () => exchange(site));
  for (const x of [-24, 76]) site.at({ x, y: STREET, z: -282, scale: 0.82 }, () => warehouse(site));
  site.at({ x: 117, y: STREET, z: -268, scale: [0.74, 0.66, 0.6] }, () => kunstkamera(site));
  grove(site, [-19, -9], -232, 8);
  grove(site, [52, 64], -232, 8);
  grove(site, [-62, -44], -236, 10);
}

function southBank(site: Site): void {
  // Placed lower and flattened, so that the dome is visible in the band and looks round this far from the picture's
  // middle.
  site.at({ x: 385, z: -660, y: -13, scale: [1, 0.74, 0.55] }, () => isaac(site));
  site.at({ y: STREET, z: -330, scale: 0.7 }, () =>
    terrace(site, [225, 335], { storeys: [2, 2], flood: 1.6, first: 1 }),
  );
  site.at({ x: 266, y: STREET, z: -345, scale: [0.76, 0.76, 0.45] }, () => admiralty(site, 42));
  site.at({ x: 304, y: STREET, z: -262, scale: 0.85 }, () => winterPalace(site, 130));
  grove(site, [128, 136], -250, 7);
  grove(site, [174, 184], -262, 9);
  grove(site, [222, 240], -262, 10);
}

/** The rest of the city: rows of houses that disappear in the haze. */
function hinterland(site: Site): void {
  site.at({ y: STREET, z: -420, scale: 0.75 }, () =>
    terrace(site, [-150, 270], { storeys: [3, 5], flood: 0.5, first: 3 }),
  );
  site.at({ y: STREET, z: -540 }, () => terrace(site, [-760, -230], { storeys: [4, 5], flood: 0.3 }));
  site.at({ y: STREET, z: -520 }, () => terrace(site, [365, 720], { storeys: [4, 5], flood: 0.2, first: 5 }));
}

export function farBank(site: Site): void {
  embankment(site);
  fortress(site);
  spit(site);
  southBank(site);
  hinterland(site);
}

// The canal in front of the Church of the Saviour on the Blood.
import { ASPHALT, FLAGSTONES, buildRailing, buildStreetLamp, buildTree } from '../kit/street';
import { EARTH, GRANITE, IRON, createPlainMaterial, QUAY, RIVER, createLampLight } from '../kit/surfaces';
import { buildTerrace } from '../kit/terrace';
import { archivolt, bow, glass } from '../kit/windows';
import { buildSaviour } from '../landmarks/saviour';
import type { Site } from '../tracer/site';
import { LAMP_HEADS } from '../../../src/themes/petersburg/pictured/anchors';
import type { View } from './view';

/**
 * Half the width of the canal. Its water is at height 0, and the streets beside it are at STREET.
 */
const BANK = 9.6;
const STREET = 2.6;
const END = -66;
const HOUSES = 21;

/**
 * Builds the right bank; the caller mirrors it for the left one.
 */
function buildQuay(site: Site): void {
  site.box(QUAY, [BANK, BANK + 0.7], [-1, STREET], [END, 70]);
  site.box(GRANITE, [BANK - 0.14, BANK + 0.7], [STREET - 0.3, STREET + 0.02], [END, 70]);
  // The overrides must follow the spread, or the copied pattern and wetness would win. What
  // remains is a dry, plain colour.
  site.floor({ ...FLAGSTONES, wet: 0, pattern: undefined }, [BANK, 13], STREET, [END, 70]);
  site.floor({ ...ASPHALT, pattern: undefined, wet: 0 }, [13, 60], STREET - 0.05, [END, 70]);
  // Turned by 90, the railing runs from z 48 toward −z, and its length of 48 + 66 = 114 brings it
  // exactly to END.
  site.at({ x: BANK + 0.25, y: STREET, z: 48, turn: 90 }, () => buildRailing(site, 48 - END));
  for (let z = 36; z > END; z -= 12) {
    site.ball(IRON, [BANK, 1.5, z], [0.05, 0.16, 0.16]);
    // The light hangs over the water, 2.4 out from the wall and just below street level, so it
    // shines on the quay's face.
    site.lamp([BANK - 2.4, 2.4, z], createLampLight(0.6), 3.5);
  }
}

/** The low bridge at the picture's lower end. */
function buildFootbridge(site: Site): void {
  // The outline follows the arch and then goes round the outer corners, which leaves the opening
  // at the bottom.
  site.slab(QUAY, [...bow(7.6, 2, 0, 16), [-BANK, 0], [-BANK, STREET], [BANK, STREET], [BANK, 0]], [END - 3, END]);
  // The round arch of radius 7.5 is flattened to a rise of 7.5 × 0.265 = 1.99, to fit the
  // opening's rise of 2. Radius, rise and scale must change together.
  site.at({ scale: [1, 0.265, 1] }, () => site.slab(GRANITE, archivolt(7.5, 0, 1.2), [END, END + 0.15]));
  // Closes the opening at the back, so that nothing beyond the bridge shows through it.
  site.box(IRON, [-BANK, BANK], [-1, STREET - 0.1], [END - 3.2, END - 3]);
  site.at({ x: -9, y: STREET, z: END - 0.3 }, () => buildRailing(site, 18));
  site.lamp([0, 0.7, END - 1], createLampLight(1.2), 4);
}

/** A sightseeing boat at the bank, with its bow toward the viewer. */
function buildLaunch(site: Site, hull: string): void {
  const deck = '-1.3,-5 1.3,-5 1.5,-1 1.4,2 0.9,4.2 0,5.6 -0.9,4.2 -1.4,2 -1.5,-1';
  const white = createPlainMaterial('#e9e4d8');
  // Tipped by 90, the outline lies flat and its depth counts downward: −0.55 to 0.2 becomes a hull
  // from 0.2 below the water to 0.55 above it. The later layers reach 0.7 and 0.73, and the top
  // one is narrower, which leaves a white rim.
  site.at({ tip: 90 }, () => site.slab(createPlainMaterial(hull), deck, [-0.55, 0.2]));
  site.at({ tip: 90, scale: [1.05, 1.02, 1] }, () => site.slab(white, deck, [-0.7, -0.55]));
  site.at({ tip: 90, scale: [0.92, 0.95, 1] }, () => site.slab(createPlainMaterial('#9a6c42'), deck, [-0.73, -0.6]));
  site.block(white, 2.2, [0.7, 1.6], 5);
  site.block(white, 2.45, [1.6, 1.7], 5.5);
  // The cabin is 5 long and 2.2 wide, so its faces are at 2.5 and 1.1. The panes lie 0.01 in front
  // of them, because otherwise they would coincide with the wall.
  for (const x of [-1, 0.03]) site.sheet(glass(site.dice, 1, true), [x, x + 0.97], [0.95, 1.52], 2.51);
  site.mirrored(() =>
    site.at({ turn: 90 }, () => {
      for (const x of [-2.3, -1.12, 0.06, 1.24])
        site.sheet(glass(site.dice, 1, true), [x, x + 1.06], [0.95, 1.52], 1.11);
    }),
  );
}

export const spas: View = {
  build(site) {
    // The water runs on under the bridge and ends 1 behind it, out of sight.
    site.floor(RIVER, [-BANK, BANK], 0, [END - 4, 70]);
    site.floor(EARTH, [-300, 300], STREET - 0.02, [-500, END - 3]);
    site.mirrored(() => {
      buildQuay(site);
      // The quays stop at END and the ground behind begins 3 further back. This fills the gap
      // beside the bridge.
      site.floor(EARTH, [BANK, 300], STREET - 0.03, [END - 3, END]);
    });
    buildFootbridge(site);
    // The opposite turns reverse the ranges: −50 to 44 here and −44 to 50 on the right both cover
    // z −44 to 50.
    site.at({ x: -HOUSES, y: STREET, turn: 90 }, () =>
      buildTerrace(site, [-50, 44], { storeys: [3, 3], flood: 0.7, shops: true, first: 6 }),
    );
    site.at({ x: HOUSES, y: STREET, turn: -90 }, () =>
      buildTerrace(site, [-44, 50], { storeys: [3, 4], flood: 0.7, shops: true }),
    );
    site.at({ y: STREET, z: -125 }, () => buildTerrace(site, [-90, 90], { storeys: [3, 4], flood: 0.4 }));
    site.at({ z: -85 }, () => buildSaviour(site));
    for (const [x, z, height] of [
      [-27, -58, 15],
      [-33, -70, 19],
      [25, -57, 14],
      [31, -68, 19],
      [27, -80, 17],
    ])
      site.at({ x, y: STREET, z }, () => {
        buildTree(site, height, 0.02);
        // The light is moved toward the canal by a quarter of the tree's distance: for x −27 by
        // 6.75 to the right, for x 31 by 7.75 to the left.
        site.lamp([-x * 0.25, 3, 7], createLampLight(0.8), 6);
      });
    for (const [x, head, z] of LAMP_HEADS.spas)
      site.at({ x, z }, () => buildStreetLamp(site, { foot: STREET, head, scale: 1.25, strength: 1.5 }));
    // The hull is 1.5 wide to either side, so at 7.7 it ends at 9.2, 0.4 from the quay wall.
    site.at({ x: 7.7, z: 8 }, () => buildLaunch(site, '#27415f'));
    site.at({ x: -7.7, z: -14 }, () => buildLaunch(site, '#6d2b26'));
  },
  sun: [-0.5, 0.56, 0.66],
  ripples: { streak: 0.016, swell: 0.04, width: 0.8, count: 30 },
  // The app recognises water by an opacity below 236 of 255. In the evening it lays two pictures over each other, and
  // their combined opacity must stay below this limit, too.
  waterAlpha: () => 0.64,
  bounces: 2,
  rays: 6,
  smoothing: [1, 2, 3],
};

// Nevsky Avenue with the Admiralty at its end. The road is empty, because the app draws the traffic.
import { buildBench, buildPlanter } from '../kit/furniture';
import { spaceEvenly } from '../kit/ornament';
import { buildArm, ASPHALT, FLAGSTONES, buildPost, buildTree } from '../kit/street';
import { GRANITE, IRON, createLampLight } from '../kit/surfaces';
import { buildTerrace } from '../kit/terrace';
import { buildAdmiralty } from '../landmarks/admiralty';
import { buildDumaTower, buildGlobeHouse } from '../landmarks/avenue';
import type { Point3D } from '../../../src/themes/scene/projection';
import { type Material, rgb } from '../tracer/material';
import { fraction, noise } from '../tracer/noise';
import type { Site } from '../tracer/site';
import { LAMP_HEADS } from '../../../src/themes/petersburg/pictured/anchors';
import { type View, WET_STREET } from './view';

/**
 * Half the width of the road. Most things here are placed by their distance from the middle and
 * then mirrored.
 */
const KERB = 9.6;
const PAVEMENT = 0.15;
/**
 * Distance of the house fronts from the middle of the road.
 */
const HOUSES = 18;
const END = -436;
const WIRES = 6.28;
const PAINT = rgb('#dcdad0');

const ROAD: Material = {
  ...ASPHALT,
  // This replaces the pattern that the spread has copied from the asphalt, so that one is called
  // first. The darkening by tyres comes last and therefore also dulls the paint.
  pattern(surface) {
    ASPHALT.pattern?.(surface);
    // With the distance from the middle, one half of the road describes both. The tracks lie 0.8
    // to either side of the lane centres at 3 and 7, thus at 2.2, 3.8, 6.2 and 7.8, where the
    // cosine is 1 and the colour is multiplied by 0.91.
    const side = Math.abs(surface.x);
    const { z } = surface;
    // Two crossings, 4.4 deep: from 14.8 to 19.2 and from −54.2 to −49.8.
    const crossing = Math.abs(z - 17) < 2.2 || Math.abs(z + 52) < 2.2;
    // A double line in the middle, dashes at 5 that are 3.2 long in every 8, and a continuous line
    // at 9 near the kerb.
    const line =
      Math.abs(side - 0.16) < 0.07 || (Math.abs(side - 5) < 0.07 && fraction(z / 8) < 0.4) || Math.abs(side - 9) < 0.06;
    // Stripes and gaps are 0.55 wide. The offset of 0.25 centres a stripe on the middle of the
    // road: it ends at 0.275 on both sides, and the next runs from 0.825 to 1.375. Lane lines stop
    // at a crossing.
    if (crossing ? fraction(side / 1.1 + 0.25) < 0.5 : line)
      surface.tint(PAINT, 0.62 + 0.2 * noise(surface.x * 6, z * 3));
    // Each lane has two slightly darker tracks, which tyres have polished.
    surface.shade(1 - 0.09 * Math.cos((Math.abs(fraction((side - 1) / 4) * 4 - 2) - 0.8) * 3.6));
  },
};

function buildLampsAndWires(site: Site): void {
  // The set keeps one entry per z, because the mirroring below already builds both sides; a
  // repeated z would put two posts in one place. Lamps at or beyond the road's end are left out.
  const rows = new Set(LAMP_HEADS.nevsky.map(([, , z]) => z).filter((z) => z > END));
  for (const z of rows) {
    site.mirrored(() =>
      site.at({ x: 11.4, z }, () => {
        buildPost(site, PAVEMENT, 9.2);
        site.around(2, () => buildArm(site, 0.8, 8.3, 1.05));
        site.lamp([-0.8, 8.3, 0], createLampLight(1.5), 6.5);
      }),
    );
    // Rows in front of z 0 get posts and lights, but no wire across the road.
    if (z > 0) continue;
    // The cross wire hangs in a parabola from 7.23 at the posts to 6.33 in the middle, 0.05 above
    // the wires along the road.
    site.rod(
      IRON,
      spaceEvenly(-11.4, 11.4, 9).map((x): Point3D => [x, WIRES + 0.05 + 0.9 * (x / 11.4) ** 2, z]),
      0.012,
    );
  }
  // The pairs are centred on −3 and 3 at height 6.28, where the app's named wire points are. They
  // have to move together.
  for (const x of [-3.3, -2.7, 2.7, 3.3])
    site.rod(
      IRON,
      spaceEvenly(60, -200, 40).map((z): Point3D => [x, WIRES, z]),
      0.0035,
    );
}

function buildFurniture(site: Site): void {
  for (let z = 22; z > -120; z -= 16) {
    site.at({ x: 11.6, y: PAVEMENT, z }, () => buildPlanter(site));
    site.at({ x: 11.8, y: PAVEMENT, z: z - 3, turn: 90 }, () => buildBench(site));
  }
}

function buildHouses(site: Site): void {
  const row = { flood: 0.7, shops: true };
  // Turned by 90, a terrace's own x runs along −z: the range 58 to −END covers z −58 to −436. On
  // the right side, turned by −90, x runs along z, so END is used there without the minus. The
  // left side stays open between z −16 and −58 for the tower and the trees.
  site.at({ x: -HOUSES, y: PAVEMENT, turn: 90 }, () => {
    buildTerrace(site, [-60, 16], { ...row, storeys: [3, 4], first: 10 });
    buildTerrace(site, [58, -END], { ...row, storeys: [4, 5], first: 2 });
  });
  site.at({ x: -HOUSES - 2.5, z: -53 }, () => buildDumaTower(site));
  site.at({ x: -25, y: PAVEMENT, z: -57 }, () => buildTerrace(site, [-50, 1], { ...row, storeys: [4, 4] }));
  site.at({ x: HOUSES, y: PAVEMENT, turn: -90 }, () => {
    buildTerrace(site, [-26, 60], { ...row, storeys: [4, 4], first: 6 });
    site.at({ x: -61, z: 0.5 }, () => buildGlobeHouse(site, 30));
    buildTerrace(site, [END, -76], { ...row, storeys: [4, 5] });
  });
}

export const nevsky: View = {
  build(site) {
    site.floor(ROAD, [-KERB, KERB], 0, [END, 80]);
    site.mirrored(() => {
      site.floor(FLAGSTONES, [KERB, 200], PAVEMENT, [-600, 80]);
      // The kerb rises 0.01 above the pavement, so that their top faces don't coincide.
      site.box(GRANITE, [KERB, KERB + 0.3], [0, PAVEMENT + 0.01], [END, 80]);
    });
    // Closes the strip between the two pavements beyond the end of the road.
    site.floor(FLAGSTONES, [-KERB, KERB], PAVEMENT, [-600, END]);
    buildHouses(site);
    buildLampsAndWires(site);
    site.mirrored(() => buildFurniture(site));
    for (const z of [-22, -31, -40]) site.at({ x: -21, z }, () => buildTree(site, 11, 0.018));
    site.at({ z: END - 24, scale: 1.45 }, () => buildAdmiralty(site, 30));
  },
  sun: [-0.65, 0.5, 0.25],
  ripples: WET_STREET,
  brightness: { day: 1.1, dull: 1.15 },
  bounces: 2,
  rays: 6,
  smoothing: [1, 2, 4],
};

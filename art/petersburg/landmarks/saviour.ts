// The Church of the Saviour on the Blood: red brick with white ornamental gables, a tiled spire and many onion domes.
// It is 73.6 m high with its cross.
import { buildColumn, buildCornice, buildFloodlights, spaceEvenly } from '../kit/ornament';
import { GOLD, GRANITE, createMasonry, createPlaster, createLampLight } from '../kit/surfaces';
import { buildBlindArch } from '../kit/windows';
import { type Material, rgb } from '../tracer/material';
import { clouds, fraction, hash } from '../tracer/noise';
import type { Pair, Site, Turning } from '../tracer/site';
import { BLUE, GILDED, GREEN, IVORY, buildOnion, SKY_BLUE, studded, twisted } from './onion';

const STONE = createPlaster('#e6dcc8');
/**
 * The brick pattern picks from this list with a fixed factor of 4, so the two must change
 * together.
 */
const TILES = [BLUE, GREEN, GOLD, SKY_BLUE].map(({ colour }) => colour);

/** Brick with rows of small square hollows, each with a coloured tile. */
const BRICK: Material = {
  colour: rgb('#935843'),
  // Runs for a point of the surface: first a cloudy variation in brightness, then at most one
  // tint, the first that fits of tile, stone frame and light course.
  pattern(surface) {
    const { along, y } = surface;
    surface.shade(1 + 0.16 * clouds(along * 0.8, y * 1.6));
    // The larger of two distances makes the shape square. Cells are 1.1 m wide, but the height
    // repeats every 3.3 m, so only the lowest third of each row has a square: y = 0.55 is a
    // middle, while y = 1.65 gives 1 and stays brick.
    const fromMiddle = Math.max(Math.abs(fraction(along / 1.1) - 0.5), Math.abs(fraction(y / 3.3) * 3 - 0.5));
    // The hash takes the number of the cell, not the point, so a whole tile gets one colour.
    if (fromMiddle < 0.2) surface.tint(TILES[Math.floor(hash(Math.floor(along / 1.1), Math.floor(y / 3.3)) * 4)]);
    else if (fromMiddle < 0.34) surface.tint(STONE.colour, 0.7);
    else if (fraction(y / 0.82) < 0.16) surface.tint(rgb('#cf9a62'), 0.6);
  },
};

const MOSAIC = createMasonry('#3f6ea6', 0.25, 0.25);
const ROBES = ['#efe8d6', '#b8483a', '#d9a640'].map(createPlaster);

const TENT_TILES: Material = {
  ...GREEN,
  pattern(surface) {
    // Bands are 0.6 m high and shift by up to 0.7 of a band every 0.9 m along. At y = 43 the value
    // is 71.7 in the middle of a tooth, which gives 71 % 4 = 3, blue; at its edge it is 72.4,
    // green. The sum must not be negative, or the index would be too.
    const zigzag = surface.y / 0.6 + Math.abs(fraction(surface.along / 0.9) - 0.5) * 1.4;
    surface.tint([GREEN, IVORY, GOLD, BLUE][Math.floor(zigzag) % 4].colour, 0.85);
  },
};

/** Three saints with haloes, with as much detail as is visible from the far end of the canal. */
function buildSaints(site: Site): void {
  // The taller saint in the middle comes first and so gets the first robe. Sizes in x and y are
  // shares of the gable's width, as the caller scales those two; z stays in metres.
  [0, -0.16, 0.16].forEach((x, i) => {
    const height = x === 0 ? 0.27 : 0.18;
    site.ball(ROBES[i], [x, height * 0.42, 0], [0.05, height * 0.5, 0.05]);
    site.ball(GOLD, [x, height, 0], [0.036, 0.036, 0.08]);
  });
}

/** An ornamental gable with a pointed arch, standing on `base` in the plane `z`. */
function buildKokoshnik(site: Site, width: number, base: number, z: number, field = MOSAIC): void {
  const keel = '-1,0 1,0 1,0.35 0.88,0.68 0.6,0.95 0.24,1.14 0,1.42 -0.24,1.14 -0.6,0.95 -0.88,0.68 -1,0.35';
  // Each layer is smaller than the one before and stands further out, so a rim of every one stays
  // visible. If `proud` did not grow as `share` falls, the inner layers would be hidden. The slabs
  // reach 1 m back, into the wall.
  const layer = (stuff: Material, share: number, proud: number) =>
    site.at({ y: base, scale: [(width / 2) * share, (width / 2) * share, 1] }, () =>
      site.slab(stuff, keel, [z - 1, z + proud]),
    );
  layer(STONE, 1, 0.1);
  layer(BRICK, 0.86, 0.14);
  layer(STONE, 0.7, 0.24);
  layer(field, 0.6, 0.28);
  // Only wide gables get saints: the 4.2 m ones on the tent do, those over the windows, at most
  // 3.57 m wide, do not.
  if (width > 4) site.at({ y: base, z: z + 0.28, scale: [width, width, 1] }, () => buildSaints(site));
}

/**
 * All widths follow from the opening: the columns stand 0.85 of it from the middle, and the gable
 * is 2.1 times as wide.
 */
function buildFramedWindow(site: Site, width: number, [sill, head]: Pair, z: number): void {
  buildBlindArch(site, STONE, width, [sill, head], z, 0.7);
  site.mirrored(() => site.at({ x: width * 0.85, z: z + 0.25 }, () => buildColumn(site, STONE, 0.17, [sill, head])));
  site.box(STONE, [-width * 1.1, width * 1.1], [sill - 0.4, sill], [z, z + 0.5]);
  buildKokoshnik(site, width * 2.1, head + 0.2, z + 0.1);
}

/** The cylinder below a dome: eight sides with a window in each, small gables below and a cornice above. */
function buildDrum(site: Site, radius: number, [foot, top]: Pair): void {
  // The wall goes 6 m below `foot`, so that it disappears into the roof beneath and callers need
  // not match its height.
  site.turned(BRICK, `${radius},${foot - 6} ${radius},${top}`, { sides: 8 });
  site.turned(
    STONE,
    `${radius},${top - 1.1} ${radius * 1.1},${top - 0.8} ${radius * 1.1},${top - 0.5} ` +
      `${radius * 1.22},${top - 0.3} 0,${top + 0.8}`,
    { sides: 16 },
  );
  site.around(8, () => {
    // The window starts above the small gables and ends below the cornice, so a drum must be
    // higher than 0.8 radii + 1.7 m.
    buildBlindArch(site, STONE, radius * 0.3, [foot + radius * 0.8, top - 1.7], radius, 0.6);
    buildKokoshnik(site, radius * 0.95, foot, radius * 1.15);
  });
  // The offset of 22.5 degrees is half of one side, which moves the columns from the windows to
  // the corners.
  site.around(
    8,
    () => site.at({ z: radius * 1.08 }, () => buildColumn(site, STONE, radius * 0.06, [foot, top - 1])),
    22.5,
  );
}

/**
 * The drum has 0.66 of the dome's radius, so the onion bulges over it. Radius 4.1 with its top at
 * 41 ends at 41.3 + 13.5 = 54.8 m.
 */
function buildCupola(site: Site, radius: number, [foot, top]: Pair, style: Turning): void {
  buildDrum(site, radius * 0.66, [foot, top]);
  buildOnion(site, radius, top + 0.3, style);
  buildFloodlights(site, radius + 4.5, top - 2, createLampLight(1.3), 7);
}

function buildTent(site: Site): void {
  buildDrum(site, 5.6, [33, 43]);
  site.turned(TENT_TILES, '5.7,43 1.8,58.5', { sides: 8 });
  site.around(8, () => {
    buildKokoshnik(site, 4.2, 43, 5.9);
    buildKokoshnik(site, 1.7, 49, 4.5, BRICK);
  });
  // The ribs lie on the edges of the tent, between the gables. Edges are further out than the
  // middles of the sides: 5.7 / cos 22.5° is 6.17, hence 6.2 at the foot.
  site.around(8, () => site.rod(STONE, '0,43,6.2 0,58.5,2', 0.2), 22.5);
  buildDrum(site, 1.9, [57.5, 62.3]);
  // This fixes the height of the church: 62.55 + 3.3 * 3.35 = 73.6 m.
  buildOnion(site, 3.35, 62.55, twisted([IVORY, GREEN, IVORY, BLUE]));
  for (const y of [48, 60, 68]) buildFloodlights(site, 10, y, createLampLight(1.3), 8);
}

/**
 * One of four equal walls, which `buildSaviour` turns around the centre. Its plane, z = 12.5, is
 * half the width of the brick block.
 */
function buildWallOfNave(site: Site): void {
  for (const x of [-12.2, -5.4, 5.4, 12.2]) site.at({ x, z: 12.5 }, () => site.block(BRICK, 1.4, [0, 26], 1.4));
  for (const x of [-8.8, -2.6, 0, 2.6, 8.8])
    site.at({ x }, () => buildFramedWindow(site, Math.abs(x) > 3 ? 1.7 : 1.15, [15.5, 21.5], 12.5));
  for (const y of [5, 13.4, 24.4]) site.box(STONE, [-13.3, 13.3], [y, y + 0.5], [12, 13.4]);
  site.at({ x: 0 }, () => buildKokoshnik(site, 11.5, 26, 13));
  // The side gables reach from 5.9 to 12.5, so they fit beside the middle one, which ends at 5.75.
  site.mirrored(() => site.at({ x: 9.2 }, () => buildKokoshnik(site, 6.6, 26, 13)));
  for (const x of spaceEvenly(-10, 10, 3)) for (const y of [13, 25]) site.lamp([x, y, 20], createLampLight(1.3), 8);
}

function buildPorch(site: Site): void {
  site.block(BRICK, 6.4, [0, 9.5]);
  buildCornice(site, STONE, 6.4, 6.4, 10, 0.7);
  site.turned(TENT_TILES, '3.1,10 0.3,19', { sides: 8 });
  buildOnion(site, 0.7, 18.8, GILDED);
  site.around(4, () => {
    buildBlindArch(site, STONE, 3.2, [3, 8.4], 3.2, 1);
    buildKokoshnik(site, 5, 9.8, 3.4);
    site.at({ x: 2.9, z: 3.4 }, () => buildColumn(site, STONE, 0.4, [3, 9]));
  });
  site.lamp([0, 6, 8], createLampLight(1.2), 6);
}

function buildBelfry(site: Site): void {
  site.block(BRICK, 9, [0, 29]);
  for (const y of [13.9, 22, 29]) buildCornice(site, STONE, 9, 9, y, 0.7);
  // Four turns, each mirrored, put two windows, two arches and two gables on every side.
  site.around(4, () =>
    site.mirrored(() =>
      site.at({ x: 2.1 }, () => {
        buildFramedWindow(site, 1.3, [15.5, 19.5], 4.5);
        buildBlindArch(site, STONE, 2.2, [23, 27.6], 4.5, 1);
        buildKokoshnik(site, 4.4, 29, 4.7);
      }),
    ),
  );
  buildCupola(site, 5.2, [29, 34], GILDED);
  buildFloodlights(site, 11, 20, createLampLight(1.3), 8);
}

export function buildSaviour(site: Site): void {
  site.block(GRANITE, 27, [0, 5]);
  site.block(BRICK, 25, [5, 28]);
  site.around(4, () => buildWallOfNave(site));
  // The tent's drum begins at 33 - 6 = 27, inside the block that ends at 28, so it needs no base
  // of its own.
  buildTent(site);
  const corners = [
    { x: -8.4, z: 8.4, style: studded([BLUE, IVORY, GREEN, GOLD]) },
    { x: 8.4, z: 8.4, style: studded([GREEN, GOLD, SKY_BLUE, IVORY]) },
    { x: -15, z: -6, style: twisted([GOLD, GREEN, IVORY]) },
    { x: 15.6, z: -6, style: twisted([BLUE, IVORY, GOLD]) },
  ];
  // `place` keeps only x and z. The pair with positive z gets higher drums, from 32 to 41, than
  // the pair behind, from 31 to 38.
  for (const { style, ...place } of corners)
    site.at(place, () => buildCupola(site, 4.1, place.z > 0 ? [32, 41] : [31, 38], style));
  site.at({ x: -22, z: 2 }, () => buildBelfry(site));
  site.at({ x: 21, z: 6 }, () => buildCupola(site, 2.7, [21, 26], GILDED));
  // This block carries the two rear cupolas: their drums go down to 25, below its top at 27.
  site.at({ z: -6 }, () => site.block(BRICK, 36, [0, 27], 6));
  site.at({ z: 3 }, () => site.block(BRICK, 42, [0, 19], 12));
  // A wider drum under the small cupola at the same place; its stone cap ends at 21.3, just above
  // the cupola's foot at 21.
  site.at({ x: 21, z: 6 }, () => buildDrum(site, 4.2, [10, 20.5]));
  // z = 9 is the front of the low block, which is 12 m deep around z = 3.
  for (const x of [-15.3, 15.3]) site.at({ x }, () => buildFramedWindow(site, 1.3, [11, 15.5], 9));
  site.lamp([19, 12, 17], createLampLight(1.3), 8);
  site.mirrored(() => site.at({ x: 9.5, z: 14 }, () => buildPorch(site)));
  // The entrance between the porches: its front at 14.4 is the plane of the gable and the arch
  // below, so the three must move together.
  site.box(BRICK, [-5, 5], [0, 9], [12, 14.4]);
  buildKokoshnik(site, 7.6, 8.6, 14.4);
  buildBlindArch(site, STONE, 3, [3, 8], 14.4, 1);
}

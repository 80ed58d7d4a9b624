// The Palace Bridge: green steel arches on granite piers. It is built around z = 0, with its deck 9.2 m up.
import { spaceEvenly } from '../kit/ornament';
import { ASPHALT, buildStreetLamp } from '../kit/street';
import { GRANITE, LANTERN, createPlainMaterial, QUAY, createLampLight } from '../kit/surfaces';
import type { Point3D } from '../../../src/themes/scene/projection';
import { type Material, rgb } from '../tracer/material';
import type { Pair, Site } from '../tracer/site';

const DECK = 9.2;
const HALF_WIDTH = 12.5;
const STEEL: Material = { colour: rgb('#74907f'), shine: 0.04 };
const WEB = createPlainMaterial('#3a574d');
/**
 * The overrides must follow the spread; they switch off the wetness and the pattern taken from
 * `ASPHALT`.
 */
const ROAD: Material = { ...ASPHALT, wet: 0, pattern: undefined };
const FOOTWAY = createPlainMaterial('#96908a');
const BULB: Material = { ...LANTERN, glow: createLampLight(7) };

/**
 * Here z = 0 is the outer edge and negative z points to the road. `buildRoadway` relies on this
 * when it flips the part for the other side.
 */
function buildParapet(site: Site, [from, to]: Pair): void {
  for (const y of [0.1, 1.1]) site.box(STEEL, [from, to], [DECK + y, DECK + y + 0.13], [-0.2, 0]);
  for (const x of spaceEvenly(from + 0.1, to - 0.1, Math.round((to - from) / 0.36)))
    site.box(WEB, [x - 0.04, x + 0.04], [DECK, DECK + 1.1], [-0.15, -0.05]);
  // One more post than there are gaps, so both ends get one: 23 m gives 8 gaps and 9 posts.
  for (const x of spaceEvenly(from + 0.2, to - 0.2, Math.round((to - from) / 2.9) + 1))
    site.box(STEEL, [x - 0.14, x + 0.14], [DECK, DECK + 1.4], [-0.25, 0]);
}

/** A steel lattice in the plane z = 0 between the road and an arched lower beam. */
function buildGirder(site: Site, [from, to]: Pair, underside: (x: number) => number): void {
  // These points divide the girder into panels of about 1.9 m; uprights, diagonals and the lower
  // beam all use them, so they meet. A leaf gets 13 points and 12 panels.
  const xs = spaceEvenly(from + 0.1, to - 0.1, Math.round((to - from) / 1.9) + 1);
  const chord = (lift: number) => xs.map((x): Pair => [x, underside(x) + lift]);
  // The upper edge is reversed so that the outline runs out along the bottom and back along the
  // top; otherwise it would cross itself.
  site.slab(STEEL, [...chord(0), ...chord(0.42).toReversed()], [-0.6, -0.05]);
  site.box(STEEL, [from, to], [DECK - 0.55, DECK + 0.02], [-0.6, 0]);
  xs.forEach((x, i) => {
    site.box(STEEL, [x - 0.1, x + 0.1], [underside(x) + 0.1, DECK - 0.5], [-0.4, -0.1]);
    const next = xs[i + 1];
    // The last point has an upright but no panel after it, so the diagonals are left out there.
    if (next === undefined) return;
    const diagonals: Point3D[][] = [
      [
        [x, underside(x) + 0.3, -0.3],
        [next, DECK - 0.5, -0.3],
      ],
      [
        [x, DECK - 0.5, -0.3],
        [next, underside(next) + 0.3, -0.3],
      ],
    ];
    for (const diagonal of diagonals) site.rod(STEEL, diagonal, 0.07);
  });
  // A dark plate 2 m behind the lattice fills the space between the lower beam and the deck.
  site.slab(WEB, [...chord(0.1), [to - 0.1, DECK - 0.1], [from + 0.1, DECK - 0.1]], [-2.2, -2]);
}

/**
 * `underside` gives the height of the lower beam at x. Both girders and the lamps below follow it,
 * so a span's shape is set in one place. It has to stay well below DECK - 0.5, where the uprights
 * end.
 */
function buildRoadway(site: Site, ends: Pair, underside: (x: number) => number): void {
  const [from, to] = ends;
  site.box(ROAD, ends, [DECK - 0.5, DECK - 0.1], [0.5 - HALF_WIDTH, HALF_WIDTH - 0.5]);
  // On the side at -z the scale of -1 flips z, so that footway, girder and parapet again extend
  // inward from the edge.
  for (const side of [1, -1])
    site.at({ z: side * HALF_WIDTH, scale: [1, 1, side] }, () => {
      site.box(FOOTWAY, ends, [DECK - 0.3, DECK + 0.04], [-3, -0.1]);
      buildGirder(site, ends, underside);
      buildParapet(site, ends);
    });
  for (const x of spaceEvenly(from + 0.7, to - 0.7, Math.round((to - from) / 1.45)))
    site.ball(BULB, [x, DECK - 0.25, HALF_WIDTH], 0.11);
  for (const x of spaceEvenly(from + 2, to - 2, Math.round((to - from) / 4.5))) {
    // These lamps hang 0.4 m below the beam and 2 m outside the +z edge, so their light follows
    // the arch.
    site.lamp([x, underside(x) - 0.4, HALF_WIDTH + 2], rgb('#ff9858', 3.4), 3.2);
    site.lamp([x, DECK + 5, 0], createLampLight(0.3), 7);
  }
}

/** One of the two leaves, from its hinge at x = 23 to the middle of the river. */
export function buildLeaf(site: Site): void {
  // The beam is at 8.1 in the middle of the river and at 6.85 at the hinge, so the girder is
  // deepest where the leaf is held. Starting at 0.03 leaves a 6 cm slit between mirrored leaves.
  buildRoadway(site, [0.03, 23], (x) => 8.1 - 1.25 * (x / 23) ** 2);
}

/** A fixed span between two piers. */
export function buildSpan(site: Site, [from, to]: Pair): void {
  // Runs from -1 at one pier through 0 in the middle to 1 at the other, so the beam falls from 7.9
  // in the middle to 3.3 at both ends, whatever the length. The ends must differ.
  const share = (x: number) => (2 * x - from - to) / (to - from);
  buildRoadway(site, [from, to], (x) => 7.9 - 4.6 * share(x) ** 2);
}

/** A pier from x = −`half` to `half`, pointed at both ends. */
export function buildPier(site: Site, half: number): void {
  // The top stays 5 cm below `DECK` so that it does not coincide with the road level.
  site.block(QUAY, half * 2, [-1, DECK - 0.05], HALF_WIDTH * 2 + 1);
  site.block(GRANITE, half * 2 + 0.5, [4.3, 4.8], HALF_WIDTH * 2 + 1);
  for (const z of [-8, 0, 8]) site.mirrored(() => site.lamp([half + 2.5, 2.5, z], createLampLight(0.7), 3.6));
  // The same end is built twice, half a turn apart. Its turned body is centred on the edge of the
  // block, so one half is hidden and the other forms the nose.
  site.around(2, () =>
    site.at({ z: HALF_WIDTH + 0.5 }, () => {
      site.turned(
        QUAY,
        `${half + 0.6},-1 ${half + 0.4},1.2 ${half},1.4 ${half},4.2 ${half + 0.3},4.3 ${half + 0.3},4.8 0,6`,
        { sides: 14 },
      );
      site.block(GRANITE, half * 2 + 0.5, [DECK - 0.6, DECK - 0.1], 1.4);
      site.block(GRANITE, half * 2, [DECK - 0.1, DECK + 1.3], 0.8);
      site.block(GRANITE, half * 2 + 0.3, [DECK + 1.3, DECK + 1.55], 1.1);
      site.mirrored(() => site.box(GRANITE, [half - 0.9, half], [4.8, DECK - 0.6], [0, 0.35]));
      site.lamp([0, 7, 3.2], createLampLight(1.3), 3.6);
      site.lamp([0, 1.6, half + 3], createLampLight(1.2), 3.6);
    }),
  );
}

/**
 * The middle value is not a base height: it is passed on as `head`, while the foot always stands
 * on `DECK`.
 */
export function buildBridgeLamp(site: Site, [x, head, z]: Point3D): void {
  site.at({ x, z }, () => buildStreetLamp(site, { foot: DECK, head, arms: 2, scale: 1.35, strength: 0.8 }));
}

// The river tram: a cabin with large windows and an open deck on its roof. It floats at the origin and sails toward +x.
import { spaceEvenly } from '../kit/ornament';
import { createPlainMaterial, createLampLight } from '../kit/surfaces';
import { type Material, rgb } from '../tracer/material';
import type { Site } from '../tracer/site';

const PAINT = createPlainMaterial('#e9e7df');
const BLUE = createPlainMaterial('#1f4d86');
const DARK = createPlainMaterial('#28303a');
const RAIL = createPlainMaterial('#c9ccd0');
const RING = createPlainMaterial('#d9572b');
const COATS = ['#a33b32', '#2f4a6b', '#d8c08a', '#4b6b52', '#e4e0d6', '#5a4a6a'].map(createPlainMaterial);
const PANE: Material = { colour: rgb('#31424f'), shine: 0.3, glow: createLampLight(2) };

/**
 * The three outlines lie in x and y and run across the boat. Each is a little wider than the one
 * before, so the blue band stands 4 cm out from the paint.
 */
function buildHull(site: Site): void {
  site.slab(DARK, '-8.9,0 8.2,0 8.6,0.35 -9,0.35', [-2.2, 2.2]);
  site.slab(PAINT, '-9,0.35 8.6,0.35 10.2,1.75 5,1.35 -9.3,1.3', [-2.3, 2.3]);
  site.slab(BLUE, '-9.15,0.85 9.1,0.85 9.45,1.1 -9.2,1.1', [-2.34, 2.34]);
}

function buildSaloon(site: Site): void {
  site.box(PAINT, [-7.4, 4.6], [1.3, 3.3], [-1.9, 1.9]);
  // The panes are 1.3 m apart and 1.04 m wide, and hang 3 cm in front of the wall at 1.9.
  for (const x of spaceEvenly(-6.6, 3.8, 9)) site.sheet(PANE, [x - 0.52, x + 0.52], [1.95, 2.95], 1.93);
  site.box(PAINT, [-7.8, 5], [3.3, 3.45], [-2.15, 2.15]);
  for (const x of [-4.1, 1.1]) site.ball(RING, [x + 0.65, 1.65, 1.98], [0.26, 0.26, 0.06]);
}

function buildUpperDeck(site: Site): void {
  for (const y of [3.9, 4.35]) site.rod(RAIL, `-7.6,${y},2.05 2,${y},2.05`, 0.035);
  // The posts start at 3.4, inside the roof, whose top is at 3.45.
  for (const x of spaceEvenly(-7.6, 2, 9)) site.rod(RAIL, `${x},3.4,2.05 ${x},4.35,2.05`, 0.035);
  // Each passenger takes two draws from `site.dice`, coat first and then z. Another draw, or
  // another order, would change the people who follow.
  for (const x of spaceEvenly(-6.8, 1.2, 11)) {
    // Rounding down turns a draw of 4.7 into 4, the fifth coat. The draw must stay below the
    // length of the list.
    const coat = COATS[Math.floor(site.dice.between(0, COATS.length))];
    const z = site.dice.between(-1.2, 1.3);
    // The body reaches from 3.5 to 4.6, just above the roof, and the head begins where it ends.
    site.ball(coat, [x, 4.05, z], [0.27, 0.55, 0.25]);
    site.ball(createPlainMaterial('#c99a7c'), [x, 4.75, z], 0.16);
  }
}

export function buildRiverBoat(site: Site): void {
  buildHull(site);
  buildSaloon(site);
  buildUpperDeck(site);
  site.slab(PAINT, '2.6,3.45 4.9,3.45 4.4,5.2 2.6,5.2', [-1.3, 1.3]);
  // The glass goes right through the wheelhouse and projects 3 cm on both sides, so one slab makes
  // both windows.
  site.slab(PANE, '2.9,4.2 4.55,4.2 4.3,4.95 2.9,4.95', [-1.33, 1.33]);
  site.box(PAINT, [2.3, 4.9], [5.2, 5.32], [-1.5, 1.5]);
  site.rod(RAIL, '-9,1.3,0 -9.5,3.4,0', 0.05);
  site.slab(PAINT, '-9.45,3.3 -10.6,3.2 -10.5,2.6 -9.3,2.7', [-0.02, 0.02]);
  for (const x of spaceEvenly(-6, 3.6, 5)) site.lamp([x, 3.1, 3.4], createLampLight(0.8), 2.6);
  site.lamp([-2.5, 6, 1], createLampLight(0.9), 4);
}

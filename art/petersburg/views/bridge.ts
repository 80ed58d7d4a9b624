/*
 * Builds the river view with a bridge across it, and separately the movable leaves of that bridge.
 * The fixed part leaves the middle open between the spans that begin at 29.5 on both sides, and
 * bridgeLeaf renders one leaf alone for this gap. Both views inherit the sun of the neva view, so
 * their light matches.
 */
import { buildBridgeLamp, buildLeaf, buildPier, buildSpan } from '../landmarks/palace-bridge';
import { ease } from '../tracer/noise';
import type { Site } from '../tracer/site';
import { LAMP_HEADS } from '../../../src/themes/petersburg/pictured/anchors';
import { buildFarBank } from './far-bank';
import { neva } from './neva';
import type { View } from './view';

const AXIS = -70;

function buildFixedPart(site: Site): void {
  site.at({ z: AXIS }, () =>
    site.mirrored(() => {
      site.at({ x: 26.2 }, () => buildPier(site, 3.4));
      buildSpan(site, [29.5, 73]);
      // Spans are 48 long and start 2 beyond their pier: the one from the pier at 75 runs from 77
      // to 125, 2 short of the next pier at 127.
      for (const x of [75, 127, 179]) {
        site.at({ x }, () => buildPier(site, 2.2));
        buildSpan(site, [x + 2, x + 50]);
      }
    }),
  );
  for (const head of LAMP_HEADS.bridge) buildBridgeLamp(site, head);
}

export const bridge: View = {
  ...neva,
  build(site) {
    buildFarBank(site);
    buildFixedPart(site);
  },
  ripples: { streak: 0.045, swell: 0.035, width: 1.5, count: 52 },
  waterAlpha: (down) => 0.8 * ease(1, 0.62, down),
  rays: 8,
};

/** A single leaf of the bridge: −1 is the left one, 1 the right one. */
export function bridgeLeaf(side: -1 | 1): View {
  return {
    ...bridge,
    ripples: undefined,
    rays: 32,
    // Only the right leaf is modelled. A side of −1 negates its x, so a point at 23 moves to −23.
    build: (site) => site.at({ z: AXIS, scale: [side, 1, 1] }, () => buildLeaf(site)),
  };
}

import { bridgeLamp, leaf, pier, span } from '../landmarks/palace-bridge';
import { ramp } from '../tracer/noise';
import type { Site } from '../tracer/site';
import { LAMP_HEADS } from '../../../src/themes/petersburg/pictured/anchors';
import { farBank } from './far-bank';
import { neva } from './neva';
import type { View } from './view';

const AXIS = -70;

function fixedPart(site: Site): void {
  site.at({ z: AXIS }, () =>
    site.mirrored(() => {
      site.at({ x: 26.2 }, () => pier(site, 3.4));
      span(site, [29.5, 73]);
      for (const x of [75, 127, 179]) {
        site.at({ x }, () => pier(site, 2.2));
        span(site, [x + 2, x + 50]);
      }
    }),
  );
  for (const head of LAMP_HEADS.bridge) bridgeLamp(site, head);
}

export const bridge: View = {
  ...neva,
  build(site) {
    farBank(site);
    fixedPart(site);
  },
  ripples: { streak: 0.045, swell: 0.035, width: 1.5, count: 52 },
  waterAlpha: (down) => 0.8 * ramp(1, 0.62, down),
  rays: 8,
};

/** A single leaf of the bridge: −1 is the left one, 1 the right one. */
export function bridgeLeaf(side: -1 | 1): View {
  return {
    ...bridge,
    ripples: undefined,
    rays: 32,
    build: (site) => site.at({ z: AXIS, scale: [side, 1, 1] }, () => leaf(site)),
  };
}

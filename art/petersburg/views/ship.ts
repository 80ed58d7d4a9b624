import { buildRiverBoat } from '../landmarks/river-boat';
import { buildScarletBrig } from '../landmarks/ship';
import { SHIP_LIES, TRAM_LIES } from '../../../src/themes/petersburg/pictured/anchors';
import { neva } from './neva';
import type { View } from './view';

/** The ship alone, its bow turned a little toward the viewer. The app moves it and draws its reflection. */
export const ship: View = {
  ...neva,
  ripples: undefined,
  sun: [-0.65, 0.5, 0.65],
  rays: 32,
  build: (site) => {
    const [x, y, z] = SHIP_LIES;
    site.at({ x, y, z, turn: -16 }, () => buildScarletBrig(site));
  },
};

export const tram: View = {
  ...ship,
  build: (site) => {
    const [x, y, z] = TRAM_LIES;
    site.at({ x, y, z, turn: -6 }, () => buildRiverBoat(site));
  },
};

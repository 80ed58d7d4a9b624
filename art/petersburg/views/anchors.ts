// Names for the points at which the app draws over the pictures, so that a marked copy of a picture can show them.
import { FAR_BANK, GUN, PUDDLES, SPIRE, TORCHES } from '../../../src/themes/petersburg/pictured/anchors';
import type { Wall } from '../../../src/themes/petersburg/pictures';
import type { Point3D } from '../../../src/themes/scene/projection';

/**
 * Shared by the two river views. The bridge view builds the same far bank as the neva view, so
 * these points hold in both.
 */
const RIVER_POINTS: Record<string, Point3D> = {
  bank: FAR_BANK,
  'left torch': TORCHES[0],
  'right torch': TORCHES[1],
  gun: GUN,
  spire: SPIRE,
};

/**
 * The type demands an entry for each Wall. Tags 1 to 3 have z −9.97, which is 0.03 in front of the
 * back wall's −10, and puddles are numbered from 1 and lie at height 0. The hinges share z −70
 * with the bridge's axis.
 */
export const NAMED_POINTS: Record<Wall, Record<string, Point3D>> = {
  neva: RIVER_POINTS,
  bridge: { ...RIVER_POINTS, 'left hinge': [-23, 9.2, -70], 'right hinge': [23, 9.2, -70], water: [0, 0, -70] },
  palace: { angel: [5, 38.6, -40], ground: [5, 0, -150] },
  spas: { cross: [0, 73.6, -85], 'canal’s end': [0, 0, -66] },
  nevsky: { 'far end': [0, 0, -430], 'left wires': [-3, 6.28, 10], 'right wires': [3, 6.28, 10], lane: [7, 0, 10] },
  yard: {
    eaves: [0, 23, -10],
    arch: [0, 4.1, -10],
    'tag 1': [-3.05, 2.3, -9.97],
    'tag 2': [3.15, 3.45, -9.97],
    'tag 3': [2.05, 1.5, -9.97],
    'tag 4': [-4.57, 2, 5.3],
    'tag 5': [-4.57, 3.35, -4.3],
    'tag 6': [4.57, 2, -2.45],
    'tag 7': [4.57, 1.75, 2.45],
    ...Object.fromEntries(PUDDLES.map(([x, z], i) => [`puddle ${i + 1}`, [x, 0, z]])),
  },
};

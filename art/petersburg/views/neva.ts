import { ease } from '../tracer/noise';
import { buildFarBank } from './far-bank';
import type { View } from './view';

export const neva: View = {
  build: buildFarBank,
  sun: [-0.8, 0.42, 0.46],
  ripples: { streak: 0.04, swell: 0.035, width: 1.5, count: 34 },
  // The picture ends above the window's lower edge, so its river fades into the one that the app paints.
  waterAlpha: (down) => 0.8 * ease(1, 0.55, down),
  brightness: { night: 1.2, dull: 0.85 },
  bounces: 2,
  rays: 10,
  smoothing: [1, 2, 1],
};

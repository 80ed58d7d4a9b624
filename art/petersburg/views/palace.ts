// Palace Square with the Alexander Column, the General Staff and the Winter Palace.
import { drawBlocks } from '../kit/surfaces';
import { drawPavingStones, buildStreetLamp } from '../kit/street';
import { buildAlexanderColumn } from '../landmarks/alexander-column';
import { buildGeneralStaff } from '../landmarks/general-staff';
import { buildWinterPalace } from '../landmarks/winter-palace';
import { type Material, rgb } from '../tracer/material';
import { clouds, fraction, ease } from '../tracer/noise';
import { LAMP_HEADS } from '../../../src/themes/petersburg/pictured/anchors';
import { type View, WET_STREET } from './view';

const FIELD = 9;
const BAND = rgb('#a0948e');

/** Squares of grey setts between bands of pink granite. */
const PAVING: Material = {
  colour: rgb('#7c7d80'),
  wet: 1,
  pattern(surface) {
    const { x, z } = surface;
    const across = fraction((x + 2.6) / FIELD) * FIELD;
    const deep = fraction((z + 6.5) / FIELD) * FIELD;
    if (across < 0.9 || deep < 0.9) {
      surface.tint(BAND);
      if (across < 0.9) drawBlocks(surface, z / 1.2, across / 0.45, 0.035, 0.2);
      else drawBlocks(surface, x / 1.2, deep / 0.45, 0.035, 0.2);
    } else drawPavingStones(surface, x, z, 0.15);
    const damp = clouds(x * 0.22, z * 0.22);
    surface.shade(1 + 0.14 * damp);
    surface.wet *= 0.55 + 0.45 * ease(0.4, -0.4, damp);
  },
};

export const palace: View = {
  build(site) {
    site.floor(PAVING, [-400, 400], 0, [-400, 60]);
    site.at({ x: 5, z: -40 }, () => buildAlexanderColumn(site));
    site.at({ x: -6, z: -112 }, () => buildGeneralStaff(site, 105, [7, 4]));
    site.at({ x: 66, z: -62, turn: -68 }, () => buildWinterPalace(site, 94));
    for (const [x, head, z] of LAMP_HEADS.palace)
      site.at({ x, z }, () => buildStreetLamp(site, { foot: 0, head, arms: 4, scale: 1.3 }));
    // This lamp behind the viewer lights the pavement in front, which would otherwise be too dark.
    site.lamp([-9, 7, 12], rgb('#ffc885', 0.35), 9);
  },
  sun: [-0.8, 0.44, 0.42],
  ripples: WET_STREET,
  bounces: 2,
  rays: 5,
  smoothing: [1, 2, 4],
};

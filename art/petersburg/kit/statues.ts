// Statues, with as much detail as is visible from across a square.
import type { Material } from '../tracer/material';
import type { Site } from '../tracer/site';

/** A draped figure, one unit tall. */
export function buildFigure(site: Site, stuff: Material): void {
  // The pairs are radius and height from hem to neck. The robe ends at 0.9, inside the head, whose
  // lower edge is at 0.858, so no gap shows.
  const robe = '0.15,0 0.12,0.25 0.125,0.48 0.09,0.62 0.125,0.77 0.04,0.84 0.035,0.9';
  site.at({ scale: [1, 1, 0.75] }, () => site.turned(stuff, robe, { sides: 10, smooth: true }));
  site.ball(stuff, [0, 0.93, 0], [0.058, 0.072, 0.06]);
  site.mirrored(() => {
    // This is the height of the hand. The elbow follows it only slightly, from 0.654 for 0.48 to
    // 0.6775 for 0.95.
    const hand = site.dice.pick([0.48, 0.55, 0.7, 0.95]);
    site.rod(
      stuff,
      [
        [0.11, 0.77, 0],
        [0.19, 0.63 + hand * 0.05, 0.03],
        [0.17, hand, 0.12],
      ],
      0.038,
      0.026,
    );
  });
}

/**
 * The wings rise to 1.04, a little above the head, so a caller that scales the angel to fit a
 * space must allow for that.
 */
export function buildAngel(site: Site, stuff: Material): void {
  buildFigure(site, stuff);
  const wing = '0.03,0.7 0.12,0.9 0.24,1.04 0.33,0.98 0.36,0.75 0.32,0.5 0.26,0.26 0.18,0.5';
  site.mirrored(() => site.at({ z: -0.06, turn: 22 }, () => site.slab(stuff, wing, [-0.02, 0.02])));
}

export function buildVase(site: Site, stuff: Material): void {
  site.turned(stuff, '0.16,0 0.06,0.15 0.24,0.45 0.2,0.65 0.08,0.75 0,1', { sides: 9, smooth: true });
}

/** A horse that faces forward with one hoof raised. It is one unit tall. */
export function buildHorse(site: Site, stuff: Material): void {
  // Forward is +z. The trunk spans heights 0.39 to 0.69, and the legs begin inside it.
  site.ball(stuff, [0, 0.54, 0], [0.14, 0.15, 0.38]);
  site.rod(stuff, '0,0.56,0.24 0,0.8,0.34 0,0.96,0.42', 0.12, 0.055);
  site.rod(stuff, '0,0.96,0.39 0,0.8,0.57', 0.06, 0.035);
  // The front legs are written out one by one because mirroring would raise both: this one stops
  // at 0.26, the next reaches the ground.
  site.rod(stuff, '0.07,0.5,0.24 0.07,0.46,0.48 0.07,0.26,0.46', 0.05, 0.025);
  site.rod(stuff, '-0.07,0.5,0.24 -0.07,0,0.26', 0.05, 0.025);
  site.mirrored(() => site.rod(stuff, '0.08,0.55,-0.24 0.08,0.26,-0.32 0.08,0,-0.28', 0.075, 0.025));
  site.rod(stuff, '0,0.62,-0.34 0,0.55,-0.48 0,0.25,-0.5', 0.03, 0.04);
}

/*
 * Paints the people, the empty seats and the flags of the stand, one at a time. Each painter
 * projects its seat with `camera.see` and sizes it with `camera.scaleAt`, so its shapes are drawn
 * around the seat as the origin, with negative y going up. The x of the seat decides the club
 * colours, and colours pass through the caller's `lit` filter.
 */
import { noise, repeat, type Chance } from '../brush/chance';
import { mixColours } from '../brush/colour';
import { box, circle, polygon, type Point } from '../brush/outlines';
import type { CanvasContext } from '../brush/paper';
import { drawAt, fillOutline, strokeOutline } from '../brush/strokes';
import type { Place } from '../brush/lens';
import { camera } from './site';

/** Changes a colour to how it looks in the light of a certain place. */
export type LightFilter = (colour: string) => string;

const HOME = ['#4fa3ff', '#3d86e6', '#2a62c4', '#1d3f8a'];
const AWAY = ['#db2024', '#b01c26', '#7e1620', '#e8504a'];
const WHITES = ['#eef3fa', '#cfdcee', '#9fc8f7'];
const COATS = ['#1c2436', '#2b3550', '#39445c', '#232a33', '#56607a', '#20304f', '#1c2436', '#b5a071'];
const SKINS = ['#e2b894', '#d9a67e', '#ecc6a6', '#b98159', '#8a5a3c'];
const HAIR = ['#241a16', '#3d2a1c', '#15151a', '#7a5a34', '#9a9a9a'];

/** The away fans sit in the corner to the right of the goal. */
const clubAt = (x: number): string[] => (x > 22.5 && x < 37.5 ? AWAY : HOME);

/** The colour of a fan's shirt. Fans of one colour sit in groups, which looks more natural than an even mixture. */
function shirtAt([x, y]: Place, random: Chance): string {
  // Neighbouring seats get similar noise, which makes the groups. At a fervour of 0.5 the chance
  // of a club colour is 0.3 + 0.55 × 0.5 = 57.5 %.
  const fervour = noise((x + 200) / 7, y / 2.5);
  if (random() < 0.3 + 0.55 * fervour) return random.pick(clubAt(x));
  return random.pick(random() < 0.3 ? WHITES : COATS);
}

export function paintSpectator(pen: CanvasContext, seat: Place, cheer: number, lit: LightFilter, random: Chance): void {
  // The skin is lit here, but the shirt isn't yet, because it is still mixed with a dark colour
  // below before `lit` is applied.
  const [shirt, skin] = [shirtAt(seat, random), lit(random.pick(SKINS))];
  const cheers = random() < cheer * 2 * noise((seat[0] + 300) / 5, seat[1] / 2);
  const head = -1.05 - (cheers ? 0.2 : 0) + random.between(-0.07, 0.09);
  const sway = random.between(-0.04, 0.04);
  drawAt(pen, camera.see(seat), camera.scaleAt(seat), () => {
    // The dark body reaches down to 0, the seat. The bright chest painted over it is 0.04
    // narrower, which leaves a shaded strip on the right.
    fillOutline(pen, box(-0.23, head + 0.13, 0.46, -head - 0.13, 0.13), lit(mixColours(shirt, '#0a1020', 0.42)));
    fillOutline(pen, box(-0.23, head + 0.13, 0.42, 0.3, 0.12), lit(shirt));
    if (cheers) {
      strokeOutline(pen, `M-.19 ${head + 0.22}l-.11-.3M.19 ${head + 0.22}l.11-.3`, 0.11, lit(shirt));
      strokeOutline(pen, `M-.3 ${head - 0.1}l0-.2M.3 ${head - 0.1}l0-.2`, 0.08, skin);
      // The scarf spans head - 0.46 to head - 0.29, so it meets the raised hands, which end at
      // head - 0.3.
      if (random() < 0.45) {
        fillOutline(pen, box(-0.46, head - 0.46, 0.92, 0.17), lit(random.pick(clubAt(seat[0]))));
        fillOutline(pen, box(-0.27, head - 0.46, 0.16, 0.17) + box(0.11, head - 0.46, 0.16, 0.17), lit('#eef3fa'));
      }
    }
    fillOutline(pen, circle(sway, head - 0.02, 0.118), lit(random.pick(HAIR)));
    fillOutline(pen, circle(sway, head + 0.03, 0.098), skin);
  });
}

export function paintEmptySeat(pen: CanvasContext, seat: Place, lit: LightFilter): void {
  drawAt(pen, camera.see(seat), camera.scaleAt(seat), () => {
    fillOutline(pen, box(-0.23, -0.72, 0.46, 0.5, 0.1), lit('#1f4c9c'));
    fillOutline(pen, box(-0.2, -0.72, 0.4, 0.1, 0.05), lit('#4a82d6'));
  });
}

/** A chequered flag on a pole, waving. */
export function paintFlag(pen: CanvasContext, seat: Place, lit: LightFilter, random: Chance): void {
  const [club = '#4fa3ff'] = clubAt(seat[0]);
  // This compares identity, so `clubAt` has to return the constant `HOME` itself and not a copy.
  const second = clubAt(seat[0]) === HOME ? '#f2f6fc' : '#1a1a22';
  const [phase, lean] = [random() * 6, random.between(-0.1, 0.4)];
  // Maps a point of the cloth, 0 to 1 along and down, to the seat's units. The factor √along holds
  // the cloth still at the pole and lets it wave more towards its free end.
  const cloth = (along: number, down: number): Point => [
    lean * (2 - down) + along * 2.3,
    -3.7 + down * 1.45 + along * 0.3 + Math.sin(along * 6.5 + phase) * 0.22 * Math.sqrt(along),
  ];
  drawAt(pen, camera.see(seat), camera.scaleAt(seat) * random.between(0.8, 1.15), () => {
    strokeOutline(pen, `M0-1L${cloth(0, 0)}`, 0.05, lit('#dfe6f0'));
    repeat(12, (fold) =>
      repeat(3, (band) => {
        // Each piece is 1.15 folds wide, so it overlaps the next one and no seam shows. Three
        // folds make one square of the chequer.
        const [from, to, top, bottom] = [fold / 12, (fold + 1.15) / 12, band / 3, (band + 1) / 3];
        const shaded = mixColours(
          (Math.floor(fold / 3) + band) % 2 ? second : club,
          '#0c1a3c',
          0.18 + 0.18 * Math.cos(from * 6.5 + phase),
        );
        fillOutline(
          pen,
          polygon([cloth(from, top), cloth(to, top), cloth(to, bottom), cloth(from, bottom)]),
          lit(shaded),
        );
      }),
    );
  });
}

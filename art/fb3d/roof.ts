/*
 * Paints the stadium's roof, its floodlights, the wall behind the last row and the frame of the
 * big screen. Places are in metres: `onRoof` turns a position along the stand and a share of the
 * roof's depth into a place, and the camera turns places into outlines. Nothing tests depth, so
 * the order of the calls decides what hides what: sheets first, then steel, then lamps.
 * `paintRoof` reduces the match to day or night for the colours, but reads it again to decide
 * which lamps shine.
 */
import { repeat } from '../brush/chance';
import { withAlpha, lerp, mixColours } from '../brush/colour';
import type { Place } from '../brush/lens';
import { box, circle } from '../brush/outlines';
import { drawAsLight, type CanvasContext } from '../brush/paper';
import { drawAt, createGradient, fillOutline, fillGlow, strokeOutline } from '../brush/strokes';
import { across, camera, EAST, FLOODLIGHTS, SCREEN, wall, WEST, type Match } from './site';

const BAY = 7.5;

/**
 * A point of the roof: `forward` runs from 0 at the back to 1 at the front edge. The roof is metal up to `GLASS_FROM`
 * and glass beyond.
 */
const onRoof = (x: number, forward: number, lift = 0): Place => [
  x,
  lerp(29.2, 35, forward) + lift,
  lerp(-48, -30, forward),
];
const GLASS_FROM = 0.39;

const steelOf = (night: boolean): [string, string] => (night ? ['#6f83a8', '#2c3a58'] : ['#ffffff', '#9fb0c8']);

const along = (from: Place, to: Place, share: number): Place => [
  lerp(from[0], to[0], share),
  lerp(from[1], to[1], share),
  lerp(from[2], to[2], share),
];

/** A steel truss: two parallel beams with a zigzag between them. */
function truss(pen: CanvasContext, upper: [Place, Place], lower: [Place, Place], panels: number, night: boolean): void {
  const [bright, dull] = steelOf(night);
  // The zigzag has one point more than it has panels. Even steps lie on the lower beam and odd
  // ones on the upper, so with 14 panels it ends on the lower beam and with 9 on the upper. The
  // beams are painted after it and cover its corners.
  const web = repeat(panels + 1, (step) => along(...(step % 2 ? upper : lower), step / panels));
  strokeOutline(pen, camera.edge(...web), 0.9, mixColours(bright, dull, 0.4));
  strokeOutline(pen, camera.edge(...upper), 1.7, dull);
  strokeOutline(pen, camera.edge(...lower), 1.9, bright);
}

/** The wall behind the last row, with a band of small windows. */
export function paintBackWall(pen: CanvasContext, night: boolean): void {
  fillOutline(pen, wall(WEST, EAST, 25, 29.6, -48), night ? '#070d1c' : '#24324e');
  for (const x of across(BAY / 3))
    fillOutline(pen, wall(x + 0.3, x + 2.2, 28.4, 29, -48), night ? '#6b5a3c' : '#8fb4d8');
}

function paintBay(pen: CanvasContext, x: number, night: boolean): void {
  // An arch over one bay, in ten straight pieces. Its rise grows with `forward`: 0 at the back
  // edge, where the sheet is flat, and 1.15 m in the middle of the front edge.
  const vault = (forward: number): Place[] =>
    repeat(11, (step) => onRoof(x + (BAY * step) / 10, forward, 1.15 * forward * Math.sin((Math.PI * step) / 10)));
  // The second arch runs backwards, so that the outline goes round the sheet instead of crossing
  // itself.
  const sheet = (from: number, to: number): string => camera.face(...vault(from), ...vault(to).toReversed());
  const sideways = (colours: string[]) =>
    createGradient(pen, camera.see(onRoof(x, 0.5)), camera.see(onRoof(x + BAY, 0.5)), colours);
  fillOutline(
    pen,
    sheet(0, GLASS_FROM),
    sideways(night ? ['#0c1528', '#1c2b4a', '#111c34'] : ['#51648a', '#8497b8', '#62769c']),
  );
  const [glass, alpha] = night ? ['#7fa6e6', 0.2] : ['#ffffff', 0.6];
  // The glass is most opaque in the middle of the bay: by day its alpha runs 0.27, 0.6, 0.36, at
  // night 0.09, 0.2, 0.12.
  fillOutline(pen, sheet(GLASS_FROM, 1), sideways([0.45, 1, 0.6].map((share) => withAlpha(glass, alpha * share))));
  const [bright, dull] = steelOf(night);
  for (const forward of [GLASS_FROM, 0.6, 0.8]) strokeOutline(pen, camera.edge(...vault(forward)), 0.8, dull);
  strokeOutline(pen, camera.edge(...vault(1)), 2, bright);
}

function paintLamp(pen: CanvasContext, place: Place, size: number, shines: boolean): void {
  const [[x, y], scale] = [camera.see(place), camera.scaleAt(place)];
  fillOutline(pen, circle(x, y, size * scale * 1.25), '#39455e');
  fillOutline(pen, circle(x, y, size * scale), shines ? '#ffffff' : '#aebdd2');
  if (shines) drawAsLight(pen, () => fillGlow(pen, [x, y], [size * scale * 7, size * scale * 6], '#b9d6ff', 0.42));
}

function paintFloodlight(pen: CanvasContext, bank: Place, night: boolean, shines: boolean): void {
  const [x, y, z] = bank;
  for (const side of [-1, 1])
    truss(
      pen,
      [onRoof(x + side * 3.2, 1), [x + side * 2.4, y, z]],
      [onRoof(x + side * 1.8, 1), [x + side * 1.7, y, z]],
      9,
      night,
    );
  // The housing comes after the two legs, to hide their upper ends.
  drawAt(pen, camera.see(bank), camera.scaleAt(bank), () =>
    fillOutline(pen, box(-3.6, -1.7, 7.2, 3.4, 0.3), night ? '#1a2438' : '#55637c'),
  );
  // Three rows of seven lamps, 1 m apart sideways and 1.05 m upwards. Lamp 9, for example, is in
  // column 2 of row 1, so it sits at x - 1 and y.
  repeat(21, (lamp) => paintLamp(pen, [x - 3 + (lamp % 7), y - 1.05 + 1.05 * Math.floor(lamp / 7), z], 0.34, shines));
}

/**
 * The frame of the big screen. It is painted only in the gallery's picture; in the app its place depends on the page.
 */
export function paintScreenFrame(pen: CanvasContext, night: boolean): void {
  const { left, right, top, bottom, z } = SCREEN;
  // The second beam is 0.7 m further right, so one hanger ends 1.6 m from the right side, just as
  // the other starts 1.6 m from the left.
  for (const x of [left + 1.6, right - 2.3])
    truss(pen, [[x, top, z], onRoof(x, 1)], [[x + 0.7, top, z], onRoof(x + 0.7, 1)], 12, night);
  fillOutline(pen, wall(left - 0.55, right + 0.55, bottom - 0.55, top + 0.55, z), steelOf(night)[0]);
  fillOutline(pen, wall(left - 0.4, right + 0.4, bottom - 0.4, top + 0.4, z), '#1b2438');
  fillOutline(pen, wall(left, right, bottom, top, z), '#070c16');
}

const lip = (lift: number): [Place, Place] => [onRoof(WEST, 1, lift), onRoof(EAST, 1, lift)];

export function paintRoof(pen: CanvasContext, match: Match): void {
  const night = match !== 'day';
  for (const x of across(BAY)) paintBay(pen, x, night);
  for (const x of across(BAY))
    truss(pen, [onRoof(x, 0), onRoof(x, 1)], [onRoof(x, 0, -1.3), onRoof(x, 1, -0.8)], 14, night);
  // 196 panels over the 184 m from WEST to EAST make each about 0.94 m wide.
  truss(pen, lip(0), lip(-0.9), 196, night);
  for (const x of across(BAY, BAY / 2))
    for (const step of [-0.8, 0, 0.8])
      paintLamp(pen, onRoof(x + step, 1, -1.25), 0.2, match === 'night' || (night && x > 0));
  // "night-empty" is the picture for a market crash, in which only the right floodlights are on.
  for (const bank of FLOODLIGHTS) paintFloodlight(pen, bank, night, match === 'night' || (night && bank[0] > 0));
}

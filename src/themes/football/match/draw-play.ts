/** Draws the players and the ball. Until the players' pictures are loaded, simple figures replace them. */
import { clamp } from '../../../foundation/helpers';
import { fillDisc, createFadingStops, fillGlow, type CanvasContext, drawAt } from '../../stage/canvas';
import { FULL_TURN } from '../../stage/random';
import { stadiumPictures, PLAYERS } from '../album';
import { type Camera, projectPoint } from '../camera';
import { STADIUM_PICTURES } from '../pictures';
import type { Match } from './match';
import { type Ball, getBall, getRedCardHeight, type Player, listPlayers } from './plays';

const KITS: Record<Player['kit'], readonly [shirt: string, shorts: string, socks: string]> = {
  home: ['#4FA3FF', '#FFFFFF', '#4FA3FF'],
  away: ['#DB2024', '#14141a', '#DB2024'],
  keeper: ['#F5D33A', '#1b1f26', '#F5D33A'],
  ref: ['#121216', '#121216', '#121216'],
};

/** The height of a player's picture in metres, and the share of this height that is above the player's feet. */
const CELL_HEIGHT = 2.3;
const ABOVE_FEET = 0.935;
/**
 * The cell width at which the shadow reaches 0.42 m to each side. A cell of 192 doubles that, so
 * wide poses get wide shadows.
 */
const NARROW_CELL = 96;

function drawShadow(pen: CanvasContext, x: number, y: number, across: number, down: number, opacity: number): void {
  pen.fillStyle = `rgba(0, 0, 0, ${opacity})`;
  pen.beginPath();
  pen.ellipse(x, y, across, down, 0, 0, FULL_TURN);
  pen.fill();
}

/**
 * Draws a simple figure for a player whose picture isn't loaded, with the feet at the origin. `metre` is the length of
 * a metre in pixels.
 */
function drawPlainFigure(pen: CanvasContext, kit: Player['kit'], metre: number): void {
  const [shirt, shorts, socks] = KITS[kit];
  const tall = 1.85 * metre;
  // `top` and `bottom` are shares of the figure's height above the feet. They are negated because
  // y grows downwards on a canvas.
  function block(colour: string, middle: number, width: number, top: number, bottom: number): void {
    pen.fillStyle = colour;
    pen.fillRect(middle - width / 2, -top * tall, width, (top - bottom) * tall);
  }
  // The blocks overlap slightly, so each later one covers the upper edge of the one before and no
  // gap shows between them.
  for (const leg of [-1, 1]) block(socks, 0.13 * leg * metre, Math.max(1, 0.16 * metre), 0.47, 0);
  block(shorts, 0, 0.48 * metre, 0.56, 0.43);
  block(shirt, 0, 0.56 * metre, 0.84, 0.55);
  pen.fillStyle = '#E2B894';
  fillDisc(pen, 0, -0.92 * tall, 0.15 * metre);
}

function drawPlayer(pen: CanvasContext, camera: Camera, player: Player): void {
  const { kit, pose, mirrored, scale = 1, lean = 0 } = player;
  const [x, y, perMetre] = projectPoint(camera, [player.x, 0, player.z]);
  const metre = perMetre * scale;
  const sheet = stadiumPictures.get(PLAYERS);
  const cell = STADIUM_PICTURES.sprites[`${kit}-${pose}`];
  drawShadow(pen, x, y, (0.42 * metre * (cell?.[2] ?? NARROW_CELL)) / NARROW_CELL, 0.13 * metre, 0.32);
  // A pose without a cell in the table also ends here, even when the sheet is loaded. Only this
  // figure is given the lean.
  if (!sheet || !cell) return drawAt(pen, x, y, lean, () => drawPlainFigure(pen, kit, metre));
  const high = CELL_HEIGHT * metre;
  const wide = (high * cell[2]) / cell[3];
  drawAt(
    pen,
    x,
    y,
    0,
    () => pen.drawImage(sheet, ...cell, -wide / 2, -ABOVE_FEET * high, wide, high),
    mirrored ? -1 : 1,
  );
}

export function drawBall(pen: CanvasContext, camera: Camera, { at, spin }: Ball): void {
  const [x, y, perMetre] = projectPoint(camera, at);
  // Below about 10 pixels per metre the ball stops shrinking, so that it can still be followed at
  // the far end.
  const radius = Math.max(1.8, 0.176 * perMetre);
  const [groundX, groundY] = projectPoint(camera, [at[0], 0, at[2]]);
  // The shadow lies on the pitch directly below the ball and fades as it rises: opacity is 0.19 at
  // 2 m, and 0.05 from 3.75 m up.
  drawShadow(pen, groundX, groundY, 1.2 * radius, 0.45 * radius, clamp(0.35 - 0.08 * at[1], 0.05, 0.35));
  const leather = pen.createRadialGradient(x - 0.35 * radius, y - 0.35 * radius, 0, x, y, radius);
  leather.addColorStop(0, '#FFFFFF');
  leather.addColorStop(1, '#BFC6CF');
  pen.fillStyle = leather;
  fillDisc(pen, x, y, radius);
  if (radius <= 2.5) return;
  pen.fillStyle = '#1b1f26';
  // The spots are about a third of a turn apart and reach 0.69 of the radius, so they circle with
  // the spin inside the ball's outline.
  for (const turn of [spin, spin + 2.1, spin + 4.2])
    fillDisc(pen, x + 0.45 * radius * Math.cos(turn), y + 0.45 * radius * Math.sin(turn), 0.24 * radius);
}

export function drawPlay(pen: CanvasContext, camera: Camera, match: Match): void {
  const { play } = match;
  if (!play) return;
  for (const player of listPlayers(play)) {
    // The glow is drawn just before the referee, so his figure stands in front of it. A height of
    // 0 means that the card is still down, and skips it.
    if (player.kit === 'ref' && getRedCardHeight(play)) {
      const [x, y, perMetre] = projectPoint(camera, [player.x + 0.35, 2.3, player.z]);
      fillGlow(pen, x, y, 0, 1.1 * perMetre, createFadingStops('255, 40, 60', 0.7 * match.glow));
    }
    drawPlayer(pen, camera, player);
  }
  // The ball comes last and covers the players, whatever its depth. A card play must be left out,
  // because `getBall` would treat the referee's path as a shot.
  if (play.kind !== 'card') drawBall(pen, camera, getBall(play));
}

// The theme's picture for the gallery: a large ball in front of the goal under the floodlights.
import { STADIUM_PICTURES } from '../../src/themes/football/pictures';
import { repeat } from '../brush/chance';
import { flat, marked, placed, raised } from '../brush/enamel';
import { circle, oval, star, toward } from '../brush/outlines';
import { drawAsLight, drawBlurred, halveSize, createCanvas, type CanvasContext } from '../brush/paper';
import { createDownwardGradient, fillOutline, fillGlow, strokeOutline } from '../brush/strokes';
import { paintScreenFrame } from './roof';
import { camera, GOAL, SCREEN } from './site';
import { getPlayerFigure } from './squad';

/** The part of the stadium's picture that is shown. */
const [LEFT, TOP, WIDTH] = [376, 66, 920];

/**
 * One star in the middle and five centred on the edge, 72° apart and starting at the top.
 */
const ball = raised(
  marked(
    circle(0, 0, 17),
    '#ffffff',
    flat(star(0, 0, 6.6, 5.3) + repeat(5, (at) => star(...toward([0, 0], 72 * at - 90, 17), 6, 5)).join(''), '#1b1f26'),
  ),
);

function paintNetAndScreen(pen: CanvasContext): void {
  const { half, height } = GOAL;
  // The upright strings slant from the crossbar back to the ground at z = -1. Seventeen strings
  // make 16 gaps, so `at / 8 - 1` runs from -1 to 1.
  const net = [
    ...repeat(17, (at) => camera.edge([half * (at / 8 - 1), height, 0], [half * (at / 8 - 1), 0, -1])),
    ...repeat(5, (at) => camera.edge([-half, (height * at) / 5, -1], [half, (height * at) / 5, -1])),
  ];
  // One stroke for the whole net keeps the crossings from turning brighter than the strings.
  strokeOutline(pen, net.join(''), 0.7, 'rgba(255,255,255,.5)');
  const chart = [1, 2.1, 1.5, 3, 2.5, 4.4].map(
    (value, at) => [SCREEN.left + 1.2 + 1.8 * at, SCREEN.bottom + value, SCREEN.z] as const,
  );
  strokeOutline(pen, camera.edge(...chart), 5, '#c6f432');
}

export function poster(stadium: HTMLCanvasElement, width: number, height: number): HTMLCanvasElement {
  const pen = createCanvas(width, height, 2);
  // Scaling before moving keeps the offset in the stadium picture's units. From here on everything
  // is placed in those units, and the point (376, 66) falls on the upper left corner.
  pen.scale(width / WIDTH, width / WIDTH);
  pen.translate(-LEFT, -TOP);
  // The sky has to come first, because the stadium's picture is transparent there.
  fillOutline(pen, 'M0 0H1296V300H0z', createDownwardGradient(pen, 0, 200, ['#050b1c', '#16305e']));
  pen.drawImage(stadium, 0, 0, STADIUM_PICTURES.w, STADIUM_PICTURES.h);
  paintScreenFrame(pen, true);
  paintNetAndScreen(pen);
  placed(790, 516, 0.22, getPlayerFigure('keeper-dive1'))(pen);
  drawAsLight(pen, () => [LEFT + 40, 1190].forEach((x) => fillGlow(pen, [x, TOP], [380, 300], '#cfe3ff', 0.6)));
  // The cheering players are painted after the beams of light, so the beams don't brighten them as
  // they do the keeper.
  placed(690, 572, 0.5, getPlayerFigure('home-cheer0'))(pen);
  placed(560, 596, 0.62, getPlayerFigure('home-cheer1'))(pen);
  fillGlow(pen, [1090, 500], [240, 220], '#040a1c', 0.5);
  drawBlurred(pen, 6, () => fillOutline(pen, oval(1106, 606, 84, 11), 'rgba(0,0,0,.6)'));
  // The ball's radius is 17 × 4.8 = 81.6, so its lower edge is at 605.6, on the middle of the
  // shadow at 606.
  placed(1090, 524, 4.8, ball)(pen);
  return halveSize(pen).canvas;
}

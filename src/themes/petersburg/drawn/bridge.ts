/**
 * Draws the Palace Bridge in the foreground of the drawn city. The two halves of its middle span are drawn in every
 * frame, because they are raised at night.
 */
import { clamp } from '../../../foundation/helpers';
import { parseHexColour, mixColours, formatColour } from '../../scene/colours';
import type { CanvasContext } from '../../stage/canvas';
import type { DrawnView, DrawnCityInput, SkyColours } from '../drawn-city';
import { drawGlow, LAMPLIGHT, isLampTime } from './light';
import { fillPath } from './paint';
import { createRectanglePath, createEllipsePath, spaceEvenly, joinOutlines } from './shapes';

type Bridge = NonNullable<DrawnView['bridge']>;

/**
 * Canvas rotations take radians, so the 68° of a fully raised half is converted once here.
 */
const RAISED = (68 * Math.PI) / 180;
const ARCH_WIDTH = 120;

const ironOf = (sky: SkyColours): string => formatColour(mixColours(sky[2], '#070b14', 0.88));

function bridgeGeom({
  width,
  height,
  lines,
}: Pick<DrawnCityInput, 'width' | 'height' | 'lines'>): Bridge & { posts: number[] } {
  // The half-width of the middle opening and the distance between lamp posts grow with the window
  // but have minimums in pixels. A width of 1000 gives c 500, gap 110 and apart about 143.
  const [c, gap, apart] = [width / 2, Math.max(46, 0.11 * width), Math.max(54, width / 7)];
  // Posts that would stand over the opening, or within 8 pixels of it, are dropped because that
  // part of the road moves. At a width of 1000, seven places start at 18, and those near 447 and
  // 589 go, which leaves five.
  const posts = spaceEvenly(18, apart, Math.ceil((width - 18) / apart)).filter((x) => Math.abs(x - c) > gap + 8);
  return {
    y: Math.round(lines.bridge + clamp(0.035 * height, 22, 44)),
    c,
    gap,
    deck: Math.max(7, 0.016 * width),
    posts,
  };
}

/** Draws a section of the bridge's road with its railing. */
function roadway(pen: CanvasContext, iron: string, left: number, right: number, top: number, deck: number): void {
  const balusters = joinOutlines(spaceEvenly(left, 6, Math.ceil((right - left) / 6)), (x) =>
    createRectanglePath(x, x + 1, top - 5, top),
  );
  fillPath(
    pen,
    iron,
    createRectanglePath(left, right, top, top + deck) +
      createRectanglePath(left, right, top - 5, top - 3.4) +
      balusters,
  );
}

/**
 * Draws the fixed road between two x positions with its arches and piers. Here `y` is the
 * underside of the road, so the road itself starts at `y - deck`.
 */
function sideSpan(
  pen: CanvasContext,
  iron: string,
  left: number,
  right: number,
  { y, deck }: Bridge,
  bottom: number,
): void {
  // The span is cut into a whole number of equal arches close to ARCH_WIDTH: 390 pixels give 3
  // arches of 130. The minimum of 1 keeps a very short span from dividing by zero.
  const count = Math.max(1, Math.round((right - left) / ARCH_WIDTH));
  const wide = (right - left) / count;
  roadway(pen, iron, left, right, y - deck, deck);
  for (const x of spaceEvenly(left, wide, count)) {
    // The outline runs along one curve, down 4 pixels and back along the same curve, which makes
    // an even band. A quadratic curve goes halfway to its control point, so the band dips 13
    // pixels at mid-span.
    fillPath(pen, iron, `M${x} ${y}q${wide / 2} 26 ${wide} 0v4q${-wide / 2} 26 ${-wide} 0Z`);
    fillPath(pen, iron, createRectanglePath(x - 5, x + 5, y, bottom));
  }
}

/**
 * The post is 26 pixels tall. The caller places its top 30 pixels above the road, so its foot ends
 * 4 pixels above the road and overlaps the railing, which is 5 pixels high.
 */
function lampPost(pen: CanvasContext, iron: string, x: number, top: number, lit: number): void {
  fillPath(
    pen,
    iron,
    createRectanglePath(x - 1, x + 1, top, top + 26) + createRectanglePath(x - 6, x + 6, top, top + 1.6),
  );
  for (const at of [x - 6, x, x + 6]) {
    // The glow goes down before the lamp itself, so that the lamp stays crisp on top of it. By day
    // there is no glow and the lamp is plain iron.
    if (isLampTime(lit)) drawGlow(pen, at, top - 3, 14, LAMPLIGHT, 0.5 * lit);
    fillPath(
      pen,
      isLampTime(lit) ? formatColour(parseHexColour('#ffe2aa'), 0.4 + 0.6 * lit) : iron,
      createEllipsePath(at, top - 3, 2.6),
    );
  }
}

/**
 * Draws the parts of the bridge that never move and leaves the road open between `c - gap` and `c
 * + gap`. The returned geometry is what `drawSpans` needs to fit the moving halves into that
 * opening.
 */
export function drawBridgeStatic(pen: CanvasContext, setting: DrawnCityInput): Pick<DrawnView, 'bridge' | 'posts'> {
  const { width, height, sky, lit } = setting;
  const { posts, ...bridge } = bridgeGeom(setting);
  const { y, c, gap, deck } = bridge;
  const iron = ironOf(sky);
  sideSpan(pen, iron, 0, c - gap, bridge, height);
  sideSpan(pen, iron, c + gap, width, bridge, height);
  // These two towers, each 12 pixels wide, cover the joints between the fixed road and the hinges.
  // Each reaches 2 pixels into the opening.
  for (const x of [c - gap - 10, c + gap - 2])
    fillPath(pen, iron, createRectanglePath(x, x + 12, y - deck - 2, height));
  for (const x of posts) lampPost(pen, iron, x, y - deck - 30, lit);
  return { bridge, posts };
}

/**
 * Draws both moving halves for one frame. `up` is the share of the full angle: 0 leaves the road
 * level and 1 raises each half by 68°. Views without a bridge are skipped.
 */
export function drawSpans(pen: CanvasContext, { bridge }: DrawnView, sky: SkyColours, up: number, t: number): void {
  if (!bridge) return;
  const { y, c, gap, deck } = bridge;
  for (const towards of [1, -1]) {
    pen.save();
    // The origin moves to the hinge, at mid-height of the road. Each half is `gap` long, so at
    // `up` 0 the two meet at `c` and line up with the side spans.
    pen.translate(c - towards * gap, y - deck / 2);
    // Mirroring the right half before the rotation lets the same negative angle lift both tips
    // towards the sky.
    pen.scale(towards, 1);
    pen.rotate(-up * RAISED);
    roadway(pen, ironOf(sky), 0, gap, -deck / 2, deck);
    // A red light near the tip shows once the half is clearly raised. Its opacity swings between
    // 0.5 and 1, with one pulse for every π/2 of `t`.
    if (up > 0.2)
      fillPath(
        pen,
        formatColour([255, 90, 80], 0.5 + 0.5 * Math.abs(Math.sin(2 * t))),
        createEllipsePath(gap - 3, -deck / 2 - 4, 2.2),
      );
    pen.restore();
  }
}

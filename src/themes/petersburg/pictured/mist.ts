/** Hides the tops of the spires in haze where they would be behind the page's title and make it hard to read. */
import { createDownwardGradient } from '../../scene/colours';
import { type CanvasContext, type CanvasPicture, createPicture } from '../../stage/canvas';
import type { SceneData } from '../scene-data';
import { isRiverView } from '../walls';
import { paintSky } from './backdrop';

/** How far below the title the spires begin to fade, in pixels. */
const DEPTH = 44;
/** The x at which even the longest title has ended, in the layout with a side bar. */
const PAST_TITLE = 560;
/**
 * The width of the haze's soft end, as a share of the window beside the title. It is so wide that no edge is visible.
 */
const LIFTING = 0.45;
/** The stops of a gradient that changes slowly at both ends: the position and the value of each, from 0 to 1. */
const EASED = [0, 0.1, 0.25, 0.5, 0.75, 0.9, 1].map((at) => [at, at * at * (3 - 2 * at)] as const);

/**
 * Returns a mask that is opaque where the haze is thick. If panes cover the page below its title, the haze ends beside
 * the title, so that the city is visible there.
 */
function mist({ width, head, covered }: SceneData): CanvasPicture {
  return createPicture(width, head + DEPTH, (pen) => {
    pen.fillStyle = createDownwardGradient(pen, head, head + DEPTH, [0, '#000'], [1, 'transparent']);
    pen.fillRect(0, 0, width + 1, head + DEPTH);
    if (!covered) return;
    const aside = pen.createLinearGradient(PAST_TITLE, 0, PAST_TITLE + LIFTING * (width - PAST_TITLE), 0);
    for (const [at, lifted] of EASED) aside.addColorStop(at, `rgba(0, 0, 0, ${1 - lifted})`);
    pen.globalCompositeOperation = 'destination-in';
    pen.fillStyle = aside;
    pen.fillRect(0, 0, width + 1, head + DEPTH);
  });
}

const reachesTitle = ({ wall, head }: SceneData): boolean => isRiverView(wall) && head > 0;

/**
 * Makes the city's canvas transparent behind the page's title, so that the title has sky behind it instead of spires.
 */
export function fadeSpires(pen: CanvasContext, order: SceneData): void {
  if (!reachesTitle(order)) return;
  pen.globalCompositeOperation = 'destination-out';
  pen.drawImage(mist(order), 0, 0);
  pen.globalCompositeOperation = 'source-over';
}

/**
 * Paints sky behind the page's title, over the spires of the drawn city or, on a page covered by panes, over the river.
 */
export function coverWithSky(pen: CanvasContext, order: SceneData, horizon: number): void {
  if (!reachesTitle(order)) return;
  const sky = createPicture(order.width, order.head + DEPTH, (brush) => {
    paintSky(brush, order, order.sky, horizon);
    brush.globalCompositeOperation = 'destination-in';
    brush.drawImage(mist(order), 0, 0);
  });
  pen.drawImage(sky, 0, 0);
}

/** The river's spires end in mist under the page's title: they would run through its letters. */
import { downward } from '../../scene/colours';
import { type Pen, type Picture, picture } from '../../stage/brush';
import type { Order } from '../order';
import { onTheNeva } from '../walls';
import { paintSky } from './backdrop';

/** In pixels: how far below the title they begin to fade. */
const DEPTH = 44;
/** Where the longest title has ended, beside the side bar. */
const PAST_TITLE = 560;
/** As a share of the window beside the title: so slowly does the mist lift there that nobody sees where it ends. */
const LIFTING = 0.45;
/** Slow at both ends. */
const EASED = [0, 0.1, 0.25, 0.5, 0.75, 0.9, 1].map((at) => [at, at * at * (3 - 2 * at)] as const);

/** Opaque where the mist is thick. On a covered page the place begins beside the title, which stands in the open sky. */
function mist({ width, head, covered }: Order): Picture {
  return picture(width, head + DEPTH, (pen) => {
    pen.fillStyle = downward(pen, head, head + DEPTH, [0, '#000'], [1, 'transparent']);
    pen.fillRect(0, 0, width + 1, head + DEPTH);
    if (!covered) return;
    const aside = pen.createLinearGradient(PAST_TITLE, 0, PAST_TITLE + LIFTING * (width - PAST_TITLE), 0);
    for (const [at, lifted] of EASED) aside.addColorStop(at, `rgba(0, 0, 0, ${1 - lifted})`);
    pen.globalCompositeOperation = 'destination-in';
    pen.fillStyle = aside;
    pen.fillRect(0, 0, width + 1, head + DEPTH);
  });
}

const reachesTitle = ({ wall, head }: Order): boolean => onTheNeva(wall) && head > 0;

/** On a layer of the city, which then lets the sky through. */
export function endSpires(pen: Pen, order: Order): void {
  if (!reachesTitle(order)) return;
  pen.globalCompositeOperation = 'destination-out';
  pen.drawImage(mist(order), 0, 0);
  pen.globalCompositeOperation = 'source-over';
}

/** The sky itself, over what would run through the title: the spires of a drawn city, or the river of a covered page. */
export function coverWithSky(pen: Pen, order: Order, horizon: number): void {
  if (!reachesTitle(order)) return;
  const sky = picture(order.width, order.head + DEPTH, (brush) => {
    paintSky(brush, order, order.sky, horizon);
    brush.globalCompositeOperation = 'destination-in';
    brush.drawImage(mist(order), 0, 0);
  });
  pen.drawImage(sky, 0, 0);
}

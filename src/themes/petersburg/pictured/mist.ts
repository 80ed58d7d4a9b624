/** The river's spires end in mist under the page's title: they would run through its letters. */
import { downward } from '../../scene/colours';
import { type Pen, picture } from '../../stage/brush';
import type { Order } from '../order';
import { onTheNeva } from '../walls';
import { paintSky } from './backdrop';

/** In pixels: how far below the title they begin to fade. */
const DEPTH = 44;
/** Where the longest title has ended, beside the side bar. */
const PAST_TITLE = 630;
/** As a share of the width: the bridge's first leaf, a picture of its own, to which no mist reaches. */
const FIRST_LEAF = 0.435;

function drawMist(pen: Pen, { width, head }: Order, mode: GlobalCompositeOperation): void {
  pen.globalCompositeOperation = mode;
  pen.fillStyle = downward(pen, head, head + DEPTH, [0, '#000'], [1, 'transparent']);
  pen.fillRect(0, 0, width + 1, head + DEPTH);
  pen.globalCompositeOperation = 'source-over';
}

const reachesTitle = ({ wall, head }: Order): boolean => onTheNeva(wall) && head > 0;

/** In the band of a covered page the river begins beside the title, which stands in the open sky. */
function clearTitle(pen: Pen, order: Order): void {
  const leaf = FIRST_LEAF * order.width;
  const end = order.wall === 'bridge' ? leaf : Math.max(leaf, PAST_TITLE);
  const sky = picture(end, order.head + DEPTH, (brush) => {
    paintSky(brush, order, order.sky, order.head);
    brush.globalCompositeOperation = 'destination-in';
    const aside = brush.createLinearGradient(0, 0, end, 0);
    aside.addColorStop(0.9, '#000');
    aside.addColorStop(1, 'transparent');
    brush.fillStyle = aside;
    brush.fillRect(0, 0, end, order.head + DEPTH);
    drawMist(brush, order, 'destination-in');
  });
  pen.drawImage(sky, 0, 0);
}

/** On a city's own layer, which then lets the sky through. */
export function endSpires(pen: Pen, order: Order): void {
  if (!reachesTitle(order)) return;
  if (order.covered) clearTitle(pen, order);
  else drawMist(pen, order, 'destination-out');
}

/** A drawn city is one with its sky, and gets more of it laid over its spires. */
export function coverSpires(pen: Pen, order: Order, horizon: number): void {
  if (!reachesTitle(order)) return;
  const sky = picture(order.width, order.head + DEPTH, (brush) => {
    paintSky(brush, order, order.sky, horizon);
    drawMist(brush, order, 'destination-in');
  });
  pen.drawImage(sky, 0, 0);
}

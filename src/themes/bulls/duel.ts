/** The splash screen's scene: as the app loads, the bear lowers its paw and the bull raises its head. */
import { state } from '../../app/state';
import { clamp } from '../../foundation/helpers';
import { html } from '../../foundation/text/markup';
import { createElementFromMarkup } from '../../foundation/ui/elements';
import type { Stage } from '../stage/painter';
import { loadPicture } from '../stage/picture';
import { createSurface } from '../stage/surfaces';
import { DUEL_FRAME_COUNT, getDuelFrameUrl } from './pictures';

const CANDLES = [30, 55, 40, 70, 45, 80, 50].map((height, n) => html`<i style="height:${height}%;--n:${n}"></i>`);
const PAUSE_MS = 250;
const SHARE_OF_SPLASH = 0.72;

export function createDuel(stage: Stage, slogan: Element) {
  const box = createElementFromMarkup(
    html`<div class="bb-duel bb3d" aria-hidden="true"><div class="bb-ground">${CANDLES}</div></div>`,
  );
  // The box must be in the page before the next line measures it, since a detached element has a
  // client width and height of 0.
  slogan.after(box);
  const surface = createSurface(box.clientWidth, box.clientHeight, 2);
  box.append(surface.canvas);
  const frames = Array.from({ length: DUEL_FRAME_COUNT }, (_, n) => loadPicture(getDuelFrameUrl(n), stage.kick));
  let began: number | null = null;
  let progress = 0;

  // Blends two neighbouring frames. With 11 frames, a share of 0.25 gives place 2.5: frame 2 is
  // drawn fully and frame 3 over it at half opacity. If the lower frame hasn't loaded, the
  // previous drawing stays.
  function show(share: number): void {
    const place = share * (DUEL_FRAME_COUNT - 1);
    const [frame, next] = [frames[Math.floor(place)]?.image, frames[Math.ceil(place)]?.image];
    if (!frame) return;
    const { ctx, width, height } = surface;
    const tall = (width * frame.naturalHeight) / frame.naturalWidth;
    box.classList.add('shown');
    surface.clear();
    ctx.drawImage(frame, 0, height - tall, width, tall);
    if (!next || place % 1 <= 0.02) return;
    ctx.globalAlpha = place % 1;
    ctx.drawImage(next, 0, height - tall, width, tall);
    ctx.globalAlpha = 1;
  }

  function draw(now: number): void {
    if (!frames[0]?.image) return;
    // The clock starts at the first draw that has the first picture, so time spent loading it
    // doesn't shorten the movement.
    began ??= now;
    // The pause makes the value negative at first, and `clamp` holds it at 0. With a splash of
    // 2000 ms, the movement then takes 1440 ms.
    progress = clamp((now - began - PAUSE_MS) / (SHARE_OF_SPLASH * state.SPLASH_MS), 0, 1);
    show(progress);
  }

  // `moves` stays false until `draw` has started the clock, and turns false again at the end or
  // when the box leaves the page.
  return { draw, still: () => show(1), moves: () => began !== null && progress < 1 && box.isConnected };
}

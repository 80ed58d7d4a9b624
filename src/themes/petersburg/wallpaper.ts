/**
 * The scene that is shown: painted again when its data changes, kept while new pictures load, and faded into the next
 * one.
 */
import { i18n } from '../../foundation/i18n';
import { createOven } from '../scene/oven';
import { createPrints } from '../scene/prints';
import type { Stage } from '../stage/painter';
import { createSurface, type Surface } from '../stage/surfaces';
import { bake, createTrays, emptyTrays } from './bake';
import type { Order } from './order';
import { loadSpray } from './pictured/graffiti';
import { lay, type Scene } from './scene';
import { album, needs, sourceOf, supplied } from './supply';

export const SHARPEST = 1.5;
const FADE_MS = 450;

/** What would look like a sudden cut if it changed at once; such a change is faded. */
const looksOf = ({ wall, variant, pictured, drawn }: Scene): string => [wall, variant, !pictured, !drawn].join();
const sameSize = (a: Order, b: Order): boolean => a.width === b.width && a.height === b.height;

export function createWallpaper(stage: Stage, screen: Surface) {
  const oven = createOven();
  const prints = createPrints(album, refresh);
  const trays = createTrays(SHARPEST);
  const before = createSurface(0, 0, SHARPEST);
  let scene: Scene | null = null;
  let fadeBegan: number | null = null;
  /** The language for which the font of the graffiti is loaded. */
  let sprayed = '';

  function refresh(): void {
    oven.hurry();
    stage.kick();
  }

  async function fetchSpray(lang: string): Promise<void> {
    await loadSpray();
    sprayed = lang;
    refresh();
  }

  const ready = (order: Order): boolean => prints.standing(needs(order)) === 'ready';
  const decoding = (order: Order): boolean => album.standing(needs(order)) === 'ready' && !ready(order);

  function rebake(order: Order, waiting: boolean, now: number): void {
    if (order.graffiti && sprayed !== i18n.wording) void fetchSpray(i18n.wording);
    if (waiting) void supplied(album, needs(order)).then(refresh);
    const old = scene;
    if (waiting && old?.pictured && old.wall === order.wall && sameSize(old, order)) return;
    scene = bake(order, trays, album, prints);
    stage.mark({ 'data-place': 'live' });
    if (!old || stage.reduced || !sameSize(old, order) || looksOf(old) === looksOf(scene)) return;
    before.resize(order.width, order.height);
    lay(before.ctx, screen);
    fadeBegan = now;
  }

  /** Called in every frame. Returns whether the scene may have changed. */
  function check(order: Order, now: number): boolean {
    prints.hold(needs(order));
    // Decoding takes only a moment. The previous tab's city is kept until then, rather than showing an empty sky.
    if (decoding(order) && scene && sameSize(scene, order)) return false;
    const source = sourceOf(prints, needs(order));
    const key = [JSON.stringify(order), source, ...(order.graffiti ? [i18n.wording, sprayed] : [])].join('|');
    return oven.check(now, key, () => rebake(order, source === 'none', now));
  }

  function drawFade(now: number): void {
    if (fadeBegan === null) return;
    const share = (now - fadeBegan) / FADE_MS;
    if (share >= 1 || stage.reduced) {
      fadeBegan = null;
      return before.resize(0, 0);
    }
    screen.ctx.globalAlpha = 1 - share ** 2;
    lay(screen.ctx, before);
    screen.ctx.globalAlpha = 1;
  }

  function remove(): void {
    prints.release();
    emptyTrays(trays);
    before.resize(0, 0);
  }

  return { oven, check, ready, drawFade, refresh, remove, scene: () => scene, fading: () => fadeBegan !== null };
}

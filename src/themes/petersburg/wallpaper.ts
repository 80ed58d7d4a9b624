/**
 * Paints the picture of the city again when its data changes. While other pictures of the same wallpaper load, the old
 * picture stays. After a clearly visible change, the old picture fades into the new one.
 */
import { i18n } from '../../foundation/i18n';
import { createBakeScheduler } from '../scene/bake-scheduler';
import { createDecodedPictures } from '../scene/decoded-pictures';
import type { Stage } from '../stage/painter';
import { createSurface, type Surface } from '../stage/surfaces';
import { bakeScene, createBakeCanvases, freeBakeCanvases } from './bake';
import type { SceneData } from './scene-data';
import { loadGraffitiFont } from './pictured/graffiti';
import { copySurface, type CityScene } from './scene';
import { cityPictures, listNeededPictures, getPictureSource, waitForPictures } from './picture-supply';

export const SHARPEST = 1.5;
const FADE_MS = 450;

/**
 * Returns a key of the scene's most visible features. If this key changes, the old picture fades into the new one,
 * because a sudden change would be noticed.
 */
const getVisibleState = ({ wall, variant, pictured, drawn }: CityScene): string =>
  [wall, variant, !pictured, !drawn].join();
const sameSize = (a: SceneData, b: SceneData): boolean => a.width === b.width && a.height === b.height;

export function createWallpaper(stage: Stage, screen: Surface) {
  const oven = createBakeScheduler();
  const prints = createDecodedPictures(cityPictures, refresh);
  const trays = createBakeCanvases(SHARPEST);
  const before = createSurface(0, 0, SHARPEST);
  let scene: CityScene | null = null;
  let fadeBegan: number | null = null;
  /** The language for which the font of the graffiti is loaded. */
  let sprayed = '';

  function refresh(): void {
    oven.hurry();
    stage.kick();
  }

  async function fetchSpray(lang: string): Promise<void> {
    await loadGraffitiFont();
    sprayed = lang;
    refresh();
  }

  const ready = (order: SceneData): boolean => prints.getLoadingState(listNeededPictures(order)) === 'ready';
  const decoding = (order: SceneData): boolean =>
    cityPictures.getLoadingState(listNeededPictures(order)) === 'ready' && !ready(order);

  function rebake(order: SceneData, waiting: boolean, now: number): void {
    if (order.graffiti && sprayed !== i18n.wording) void fetchSpray(i18n.wording);
    if (waiting) void waitForPictures(cityPictures, listNeededPictures(order)).then(refresh);
    const old = scene;
    if (waiting && old?.pictured && old.wall === order.wall && sameSize(old, order)) return;
    scene = bakeScene(order, trays, cityPictures, prints);
    stage.mark({ 'data-place': 'live' });
    if (!old || stage.reduced || !sameSize(old, order) || getVisibleState(old) === getVisibleState(scene)) return;
    before.resize(order.width, order.height);
    copySurface(before.ctx, screen);
    fadeBegan = now;
  }

  /**
   * Paints the scene again if its data has changed. This is called in every frame, and returns whether the scene may
   * have changed.
   */
  function check(order: SceneData, now: number): boolean {
    prints.hold(listNeededPictures(order));
    // Decoding takes only a moment. The previous tab's city is kept until then, rather than showing an empty sky.
    if (decoding(order) && scene && sameSize(scene, order)) return false;
    const source = getPictureSource(prints, listNeededPictures(order));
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
    copySurface(screen.ctx, before);
    screen.ctx.globalAlpha = 1;
  }

  function remove(): void {
    prints.release();
    freeBakeCanvases(trays);
    before.resize(0, 0);
  }

  return { oven, check, ready, drawFade, refresh, remove, scene: () => scene, fading: () => fadeBegan !== null };
}

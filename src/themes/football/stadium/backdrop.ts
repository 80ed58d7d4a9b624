/**
 * The picture of the stadium's still parts. It is painted again when one of them changes, for example with the weather
 * or the window's size. For a new percentage only the big screen is repainted.
 */
import { i18n } from '../../../foundation/i18n';
import { createBakeScheduler } from '../../scene/bake-scheduler';
import { createDecodedPictures } from '../../scene/decoded-pictures';
import { createSurface } from '../../stage/surfaces';
import { stadiumPictures, getStadiumPictures } from '../album';
import { type FanHead, listVisibleHeads } from '../match/fans';
import { bakeStadium, type StadiumSetting } from './bake';
import { drawScreen, type ScreenLayout, getScreenText } from './screen';

export interface Baked extends StadiumSetting {
  key: string;
  pictures: readonly string[];
  /** Whether all image files had loaded when the backdrop was painted. */
  ready: boolean;
  heads: FanHead[];
}

/**
 * Creates the backdrop with its own canvas. `sharpest` is the highest number of device pixels per CSS pixel. `onLoaded`
 * is called when the missing pictures have loaded or failed.
 */
export function createBackdrop(sharpest: number, onLoaded: () => void) {
  const surface = createSurface(1, 1, sharpest);
  const oven = createBakeScheduler();
  const prints = createDecodedPictures(stadiumPictures, () => {
    oven.hurry();
    onLoaded();
  });
  const stats = { bakes: 0 };
  let baked: Baked | null = null;
  let figure = '';
  let layout: ScreenLayout | null = null;

  function bake(setting: StadiumSetting, pictures: readonly string[], key: string): void {
    const { camera } = setting;
    if (!fits(setting)) surface.resize(camera.width, camera.height);
    bakeStadium(surface.ctx, setting, prints);
    const ready = prints.getLoadingState(pictures) === 'ready';
    baked = { ...setting, key, pictures, ready, heads: listVisibleHeads(camera) };
    figure = '';
    stats.bakes++;
  }

  function fits({ camera }: StadiumSetting): boolean {
    const ratio = Math.min(devicePixelRatio || 1, sharpest);
    return surface.width === camera.width && surface.height === camera.height && surface.ratio === ratio;
  }

  /** Whether any of the pictures is still being loaded. A picture that has failed doesn't count. */
  const loading = (pictures: readonly string[]): boolean =>
    pictures.some((name) => prints.getLoadingState([name]) === 'loading');

  function rebake(now: number, setting: StadiumSetting): void {
    const pictures = getStadiumPictures(setting.mood, setting.time);
    prints.hold(pictures);
    const standings = pictures.map((name) => prints.getLoadingState([name]));
    // The old picture stays until the new ones are loaded, since without them only bare grass could be shown.
    if (loading(pictures) && baked?.ready && fits(setting)) return;
    const key = JSON.stringify([setting, standings, i18n.wording, devicePixelRatio]);
    oven.check(now, key, () => bake(setting, pictures, key));
  }

  /**
   * Paints again what has changed, and returns whether anything was painted. `ret` is today's change of the portfolio
   * as a fraction, or null if it isn't known.
   */
  function update(now: number, setting: StadiumSetting, ret: number | null): boolean {
    rebake(now, setting);
    const showing = { ret, crash: baked?.mood === 'storm' };
    const text = baked?.screen ? getScreenText(showing) : 'no screen';
    if (!baked || figure === text) return false;
    figure = text;
    layout = baked.screen && drawScreen(surface.ctx, baked.screen, showing);
    return true;
  }

  return {
    canvas: surface.canvas,
    stats,
    update,
    loading,
    hurry: oven.hurry,
    dueAt: oven.dueAt,
    baked: () => baked,
    layout: () => layout,
    free(): void {
      prints.release();
      surface.resize(0, 0);
    },
  };
}

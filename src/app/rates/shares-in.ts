import { engine } from '../../diary/engine';
import type { Asset, Diary } from '../../diary/types';
import { tv } from '../../market/shares/tv';

/** The shares that are quoted in a currency: what a dollar costs in it decides their closes in dollars. */
export function sharesIn({ assets }: Diary, code: string): Asset[] {
  return assets.filter((asset) => engine.isTv(asset) && tv.inWhole(1, asset.cur).cur === code);
}

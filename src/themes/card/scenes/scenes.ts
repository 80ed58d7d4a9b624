import type { CardSkin } from '../look';
import { autumn } from './autumn';
import { bullAndBear } from './bull-and-bear';
import { neva } from './neva';
import { newspaper } from './newspaper';
import type { CardScene } from './scene';
import { stadium } from './stadium';
import { winter } from './winter';

export const SCENES: Readonly<Record<CardSkin, CardScene>> = {
  spb: neva,
  football: stadium,
  autumn,
  winter,
  wallst: newspaper,
  standard: bullAndBear,
};

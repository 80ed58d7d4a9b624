import type { CardSkin } from '../look';
import { drawAutumnScene } from './autumn';
import { bullAndBear } from './bull-and-bear';
import { drawNevaScene } from './neva';
import { drawNewspaperScene } from './newspaper';
import type { CardScene } from './scene';
import { drawStadiumScene } from './stadium';
import { drawWinterScene } from './winter';

export const CARD_SCENES: Readonly<Record<CardSkin, CardScene>> = {
  spb: drawNevaScene,
  football: drawStadiumScene,
  autumn: drawAutumnScene,
  winter: drawWinterScene,
  wallst: drawNewspaperScene,
  standard: bullAndBear,
};

import type { Layer } from '../brush/enamel';
import * as creatures from './creatures';
import * as nature from './nature';
import * as space from './space';
import * as trading from './trading';
import * as treasures from './treasures';

/** The picture for each key of the sticker sheets: a sticker has its name as key, a rank its number. */
export const MOTIFS: Record<string, Layer> = {
  ...treasures,
  ...creatures,
  ...space,
  ...nature,
  ...trading,
  star: treasures.goldStar,
  lv0: nature.sprout,
  lv1: creatures.shrimp,
  lv2: creatures.crab,
  lv3: trading.trader,
  lv4: trading.magnifier,
  lv5: trading.diamondHands,
  lv6: creatures.dolphin,
  lv7: creatures.shark,
  lv8: treasures.bank,
  lv9: creatures.whale,
  lv10: treasures.crownInLaurels,
  lv11: treasures.houseCoin,
  ng1: trading.paperRoll,
  ng2: creatures.hamster,
  ng3: trading.slotMachine,
  ng4: trading.liquidated,
  ng5: trading.dung,
  ng6: trading.masks,
  ng7: trading.pit,
};

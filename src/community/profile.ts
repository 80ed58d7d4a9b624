/** Users of the community: how they are shown, their profiles, and the editor of the user's own profile. */
import { on } from '../foundation/bus';
import { QZ } from '../foundation/qz';
import { avatar, removeBrokenPhoto } from './people/avatar';
import { fxHtml, negFxHtml } from './people/effects';
import { glowVars } from './people/glow';
import { fitJpeg, squareJpeg } from './people/jpeg';
import { nameHtml } from './people/name';
import { badgeHtml, levelSticker, sticker } from './people/sticker';
import { appealSheet } from './profile/appeal-sheet';
import { viewSheet } from './profile/card/profile-card';
import { ratingHelp } from './profile/card/rating-help';
import { coinIcon, favChips } from './profile/coins/favorite-coin-chips';
import { favSheet } from './profile/coins/favorite-coins-sheet';
import { depositNow, depositSeen, syncDeposit } from './profile/published-deposit';
import { editSheet } from './profile/editor/profile-editor';
import { nameProblem } from './profile/editor/profile-edits';
import { pickPhoto } from './profile/editor/pick-photo';
import { ensureName, mine } from './profile/own-profile';
import { BADGES, badgeOf, glowOf, GLOWS, rankNeed, rankOf, special } from './rules/look';
import { NAME_RE } from './rules/names';
import { level, LEVELS, NEG_LEVELS, ratingOf } from './rules/ranks';
import { FAV_MAX, parseTickers } from './rules/tickers';

export const profile = {
  // stickers, highlights and ranks
  BADGES,
  GLOWS,
  LEVELS,
  NEG_LEVELS,
  badgeOf,
  glowOf,
  special,
  rankOf,
  rankNeed,
  level,
  ratingOf,
  // the markup of users and stickers
  avatar,
  nameHtml,
  glowVars,
  sticker,
  levelSticker,
  badgeHtml,
  fxHtml,
  negFxHtml,
  // photos
  fitJpeg,
  squareJpeg,
  pickPhoto,
  // the name, the favourite coins and the published value of the portfolio
  NAME_RE,
  nameProblem,
  ensureName,
  FAV_MAX,
  parseTickers,
  coinIcon,
  favChips,
  favSheet,
  depositNow,
  depositSeen,
  syncDeposit,
  // sheets
  mine,
  editSheet,
  viewSheet,
  ratingHelp,
  appealSheet,
};

QZ.profile = profile;
on('live', syncDeposit);
document.addEventListener('error', removeBrokenPhoto, true);

/** Users of the community: how they are shown, their profiles, and the editor of the user's own profile. */
import { on } from '../foundation/bus';
import { QZ } from '../foundation/qz';
import { renderAvatar, removeBrokenPhoto } from './people/avatar';
import { renderAnimatedStickerBackground, renderNegativeRatingBackground } from './people/effects';
import { renderGlowCssVariables } from './people/glow';
import { convertToFittingJpeg, cropToSquareJpeg } from './people/jpeg';
import { renderUserName } from './people/name';
import { renderStickerWithTooltip, renderRatingLevelSticker, renderSticker } from './people/sticker';
import { openAppealSheet } from './profile/appeal-sheet';
import { openUserProfile } from './profile/card/profile-card';
import { openRatingHelp } from './profile/card/rating-help';
import { renderCoinIconOfTicker, renderFavoriteCoinChips } from './profile/coins/favorite-coin-chips';
import { openFavoriteCoinsSheet } from './profile/coins/favorite-coins-sheet';
import {
  getPortfolioValueToPublish,
  storePublishedPortfolioValue,
  updatePublishedPortfolioValue,
} from './profile/published-deposit';
import { openProfileEditor } from './profile/editor/profile-editor';
import { getUserNameError } from './profile/editor/profile-edits';
import { pickPhoto } from './profile/editor/pick-photo';
import { hasUserNameOrAskForIt, openOwnProfile } from './profile/own-profile';
import {
  BADGES,
  findBadge,
  findGlow,
  GLOWS,
  getRatingRequiredForSticker,
  getRankIndexOfSticker,
  isRankSticker,
} from './rules/look';
import { USER_NAME_PATTERN } from './rules/names';
import { getRatingLevel, RATING_LEVELS, NEGATIVE_LEVELS, getRating } from './rules/ranks';
import { MAX_FAVORITE_COINS, parseTickers } from './rules/tickers';

export const profile = {
  // stickers, highlights and ranks
  BADGES,
  GLOWS,
  LEVELS: RATING_LEVELS,
  NEG_LEVELS: NEGATIVE_LEVELS,
  badgeOf: findBadge,
  glowOf: findGlow,
  special: isRankSticker,
  rankOf: getRankIndexOfSticker,
  rankNeed: getRatingRequiredForSticker,
  level: getRatingLevel,
  ratingOf: getRating,
  // the markup of users and stickers
  avatar: renderAvatar,
  nameHtml: renderUserName,
  glowVars: renderGlowCssVariables,
  sticker: renderSticker,
  levelSticker: renderRatingLevelSticker,
  badgeHtml: renderStickerWithTooltip,
  fxHtml: renderAnimatedStickerBackground,
  negFxHtml: renderNegativeRatingBackground,
  // photos
  fitJpeg: convertToFittingJpeg,
  squareJpeg: cropToSquareJpeg,
  pickPhoto,
  // the name, the favourite coins and the published value of the portfolio
  NAME_RE: USER_NAME_PATTERN,
  nameProblem: getUserNameError,
  ensureName: hasUserNameOrAskForIt,
  FAV_MAX: MAX_FAVORITE_COINS,
  parseTickers,
  coinIcon: renderCoinIconOfTicker,
  favChips: renderFavoriteCoinChips,
  favSheet: openFavoriteCoinsSheet,
  depositNow: getPortfolioValueToPublish,
  depositSeen: storePublishedPortfolioValue,
  syncDeposit: updatePublishedPortfolioValue,
  // sheets
  mine: openOwnProfile,
  editSheet: openProfileEditor,
  viewSheet: openUserProfile,
  ratingHelp: openRatingHelp,
  appealSheet: openAppealSheet,
};

QZ.profile = profile;
on('live', updatePublishedPortfolioValue);
document.addEventListener('error', removeBrokenPhoto, true);

/** How people are shown, and their pictures. */
import { QZ } from '../foundation/qz';
import { avatar, dropBrokenPhoto } from './people/avatar';
import { fxHtml, negFxHtml } from './people/effects';
import { glowVars } from './people/glow';
import { fitJpeg, squareJpeg } from './people/jpeg';
import { nameHtml } from './people/name';
import { badgeHtml, levelSticker, sticker } from './people/sticker';

export const profile = {
  avatar,
  nameHtml,
  glowVars,
  sticker,
  levelSticker,
  badgeHtml,
  fxHtml,
  negFxHtml,
  fitJpeg,
  squareJpeg,
};

QZ.profile = profile;
document.addEventListener('error', dropBrokenPhoto, true);

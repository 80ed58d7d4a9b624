/** The app's logo and the community's logo in the colours of a theme. */
import { html, type Markup } from '../foundation/text/markup';
import { QZ } from '../foundation/qz';
import { autumnLogo } from './logo/autumn';
import { type LogoOptions, mark } from './logo/mark';
import { medal } from './logo/medal';
import { LOGO_THEMES } from './logo/themes';
import { voice } from './logo/voice';

/** Returns an SVG that fills its box. The newspaper theme has an image file instead. */
export function jvLogo(skin: string, options?: LogoOptions): Markup {
  if (skin !== 'wallst') return mark(skin, options);
  return html`<img class="jv-logo ws-mark" src="img/wallst/crest-mark.svg" alt="Jovimar" draggable="false">`;
}

export function voiceMark(skin: string): Markup {
  return skin === 'wallst' ? medal() : voice(skin);
}

Object.assign(QZ, { jvLogo, voiceMark, autumnLogo, LOGO_THEMES });

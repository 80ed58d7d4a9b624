/** The app's logo and the community's logo in the colours of a theme. */
import { html, type Markup } from '../foundation/text/markup';
import { QZ } from '../foundation/qz';
import { renderAutumnLogo } from './logo/autumn';
import { type LogoOptions, renderAppLogo } from './logo/app-logo';
import { renderCommunityMedal } from './logo/community-medal';
import { LOGO_THEMES } from './logo/logo-colours';
import { renderCommunityLogo } from './logo/community-logo';

/**
 * Returns the app's logo in the colours of a theme, as an SVG that fills its box. The newspaper theme has an image file
 * instead.
 */
export function renderAppLogoOfTheme(skin: string, options?: LogoOptions): Markup {
  if (skin !== 'wallst') return renderAppLogo(skin, options);
  return html`<img class="jv-logo ws-mark" src="img/wallst/crest-mark.svg" alt="Jovimar" draggable="false">`;
}

export function renderCommunityLogoOfTheme(skin: string): Markup {
  return skin === 'wallst' ? renderCommunityMedal() : renderCommunityLogo(skin);
}

Object.assign(QZ, {
  jvLogo: renderAppLogoOfTheme,
  voiceMark: renderCommunityLogoOfTheme,
  autumnLogo: renderAutumnLogo,
  LOGO_THEMES,
});

/** The round picture of a user: the photo, or the first letters of the name on a colour that depends on the name. */
import { server } from '../../account/server';
import { html, type Markup } from '../../foundation/text/markup';
import { findGlow } from '../rules/look';
import { renderGlowCssVariables, isProfileGlowAnimated } from './glow';
import './avatar.css';

type OptionalText = string | null | undefined;

export function getNameHue(name: string): number {
  let hue = 0;
  for (let i = 0; i < name.length; i++) hue = (hue * 31 + name.charCodeAt(i)) % 360;
  return hue;
}

/**
 * Renders a user's photo in a circle, or the first two letters of the name if there is no photo. If the user has a
 * highlight, a ring in the highlight's colours surrounds the circle.
 */
export function renderAvatar(photoPath: OptionalText, name: OptionalText, size = 36, glow?: OptionalText): Markup {
  const shown = String(name || '?');
  const letters =
    shown
      .replace(/[^A-Za-zА-Яа-яЁё0-9]/g, '')
      .slice(0, 2)
      .toUpperCase() || '?';
  const url = server.avatarUrl(photoPath);
  const photo =
    url && html`<img class="av-img" src="${url}" alt="" loading="lazy" decoding="async" referrerpolicy="no-referrer">`;
  const circle = html`<span class="av" style="--av:${size}px;--avh:${getNameHue(shown)}" aria-hidden="true"><span class="av-t">${letters}</span>${photo}</span>`;
  if (!findGlow(glow)) return circle;
  return html`<span class="av-ring${isProfileGlowAnimated(glow) && ' av-anim'}" style="--av:${size}px;${renderGlowCssVariables(glow)}">${circle}</span>`;
}

/** Removes a photo that fails to load, so that the letters below it are visible. */
export function removeBrokenPhoto({ target }: Event): void {
  if (target instanceof Element && target.matches('.av-img')) target.remove();
}

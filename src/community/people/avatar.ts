/** A person's round photo, over the first letters of the name on a colour of the name's own. */
import { server } from '../../account/server';
import { html, type Markup } from '../../foundation/text/markup';
import './avatar.css';

function hueOfName(name: string): number {
  let hue = 0;
  for (let i = 0; i < name.length; i++) hue = (hue * 31 + name.charCodeAt(i)) % 360;
  return hue;
}

export function avatar(path: string | null | undefined, name: string | null | undefined, size = 36): Markup {
  const shown = name || '?';
  const letters =
    shown
      .replace(/[^A-Za-zА-Яа-яЁё0-9]/g, '')
      .slice(0, 2)
      .toUpperCase() || '?';
  const url = server.avatarUrl(path);
  const photo =
    url && html`<img class="av-img" src="${url}" alt="" loading="lazy" decoding="async" referrerpolicy="no-referrer">`;
  return html`<span class="av" style="--av:${size}px;--avh:${hueOfName(shown)}" aria-hidden="true"><span class="av-t">${letters}</span>${photo}</span>`;
}

/** A photo that fails to load leaves the letters. */
export function dropBrokenPhoto({ target }: Event): void {
  if (target instanceof Element && target.matches('.av-img')) target.remove();
}

/** The first page of the settings: the account, the search, a tile for each group. */
import { outbox } from '../../account/outbox/outbox';
import { openAccount } from '../../app/frame/side-menu-items';
import { settingCard, settingLink } from '../../app/kit/setting-rows';
import { openDoc } from '../../diary/opening/open';
import type { Settings } from '../../diary/settings';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { QZ } from '../../foundation/qz';
import { html, type Markup, type Part } from '../../foundation/text/markup';
import { accountCard } from './account-card';
import { type Group, type GroupId, groupsShown } from './groups';
import { openGroup, type SettingsPage } from './page';
import { FILES, type Findable, found, groupTitle } from './search';
import { SUMMARIES } from './summaries';
import './home.css';
import { $, setHtml } from '../../foundation/ui/elements';
import { flowing } from '../../foundation/ui/facts';

export type Pages = Readonly<Record<GroupId, SettingsPage>>;

function aboutBadge(): Part {
  if (QZ.update?.available()) return html`<span class="badge cnt">${T('Новая версия')}</span>`;
  const waiting = outbox().length;
  return waiting > 0 && html`<span class="badge warn">${waiting}</span>`;
}

function tile({ id, icon: sign, title, color }: Group, settings: Settings): Markup {
  return html`<button type="button" class="card set-tile" data-grp="${id}"><span class="op-ic" style="--c:${color}">${icon(sign)}</span>
    <span class="stretch"><b><span class="title">${T(title)}</span>${id === 'about' && aboutBadge()}</b><small>${flowing([SUMMARIES[id](settings)])}</small></span>${icon('chevR', 'setting-go')}</button>`;
}

function hits(typed: string, pages: Pages): Markup {
  const drawn = new Map<GroupId, string>();
  const isThere = ([key, , group]: Findable): boolean => {
    if (key === FILES) return true;
    if (!groupsShown().some(({ id }) => id === group)) return false;
    const page = drawn.get(group) ?? String(pages[group].asKnown?.() ?? pages[group].markup(openDoc().settings));
    drawn.set(group, page);
    return page.includes(`data-key="${key}"`);
  };
  const rows = found(typed, isThere).map(([key, title, group]) =>
    key === FILES
      ? settingLink({ title: T(title) }, html`data-s="${FILES}"`)
      : settingLink({ title: T(title), note: groupTitle(group) }, html`data-goto="${group}|${key}"`),
  );
  const nothing = html`<section class="card"><p class="sub">${T('Ничего не нашлось')}</p></section>`;
  return html`<div class="win">${rows.length > 0 ? settingCard({}, rows) : nothing}</div>`;
}

function search(host: HTMLElement, typed: string, pages: Pages): void {
  const asked = typed.trim() !== '';
  setHtml($('#set-found', host), asked ? hits(typed, pages) : html``);
  $('#set-groups', host)?.toggleAttribute('hidden', asked);
}

export const homeOver = (pages: Pages): SettingsPage => ({
  markup(settings) {
    const label = T('Поиск в настройках');
    return html`<div class="set-home">${accountCard()}<div class="set-main">
      <label class="in">${icon('search')}<input type="search" id="set-q" autocomplete="off" placeholder="${label}" aria-label="${label}"></label>
      <div id="set-found" aria-live="polite"></div>
      <div class="win" id="set-groups">${groupsShown().map((group) => tile(group, settings))}</div>
    </div></div>`;
  },
  opened(host) {
    host.addEventListener(
      'input',
      ({ target }) => target instanceof HTMLInputElement && search(host, target.value, pages),
    );
  },
  presses: {
    grp: (group) => openGroup(group),
    goto(place) {
      const [group = '', key] = place.split('|');
      openGroup(group, key);
    },
  },
  actions: { account: openAccount, [FILES]: () => QZ.forms?.dataSheet?.() },
  follows: ['update', 'fx:changed', 'cloud', 'server:account', 'server:sent'],
});

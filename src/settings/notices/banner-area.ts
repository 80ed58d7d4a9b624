/**
 * The notices at the top of the overview: maintenance, a diary stored only on this device, new sign-ins and one dated
 * event.
 */
import { app } from '../../app/app';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { banners, dateOf, dismiss } from '../conditions/events';
import type { Maintenance, ScheduledEvent } from '../conditions/parse-conditions';
import { joinWithMiddleDots } from '../texts';
import { maintenance } from './maintenance';
import { handleSafariNoticeClick, renderSafariNotice } from './safari';
import { renderDismissButton, renderNoticeIcon, openStrip, describeMaintenanceEnd } from './notice-sheets';
import { signinClick, signinHtml } from './sign-ins';
import { handleSignedOutNoticeClick, renderSignedOutNotice } from './signed-out';
import { setHtml } from '../../foundation/ui/elements';
import { renderDotSeparatedText } from '../../foundation/ui/dot-separated';
import { findClosestTarget } from '../../foundation/ui/click-delegation';

function getMaintenanceTexts({ text, until, bypass }: Maintenance): [title: string, line: string] {
  if (bypass) {
    const told = text && ` ${T('«{n}»', { n: text })}`;
    return [T('Серверы отключены для пользователей'), T('Вы администратор — у вас всё работает.') + told];
  }
  const what = text || T('Аккаунт, «Ruzer» и копия данных временно недоступны. Дневник работает.');
  return [
    T('Технические работы на сервере'),
    joinWithMiddleDots(what, until !== null && describeMaintenanceEnd(until)),
  ];
}

export function stripHtml(): Markup {
  const state = maintenance();
  if (!state) return html``;
  const [title, line] = getMaintenanceTexts(state);
  return html`<button type="button" class="card strip" data-maintenance>${renderNoticeIcon('cloud', 'warn')}
    <span class="strip-t"><b>${title}</b><small>${renderDotSeparatedText([line])}</small></span>${icon('chevR', 'setting-go')}</button>`;
}

function renderEventBanner({ id, title, text, to, free }: ScheduledEvent): Markup {
  const ofSkin = free.some((item) => item.startsWith('theme:'));
  const choose = html`<div class="strip-acts"><button type="button" class="btn sm primary" data-themes>${T('Выбрать тему')}</button></div>`;
  return html`<section class="card strip" data-event="${id}">${renderNoticeIcon(ofSkin ? 'palette' : 'info', 'info')}
    <div class="strip-t"><b>${title}</b>${text && html`<span>${text}</span>`}<small>${T('До {d}', { d: dateOf(to) })}</small></div>
    ${ofSkin && choose}${renderDismissButton(id)}</section>`;
}

export function bannerHtml(): Markup {
  const [event] = banners();
  const strips = html`${stripHtml()}${renderSignedOutNotice() || renderSafariNotice()}${signinHtml()}${event && renderEventBanner(event)}`;
  return strips.toString() ? html`<div class="win strips">${strips}</div>` : strips;
}

function handleClick(event: Event): void {
  if (signinClick(event) || handleSignedOutNoticeClick(event) || handleSafariNoticeClick(event)) return;
  const closed = findClosestTarget(event, '[data-dismiss]')?.dataset['dismiss'];
  if (findClosestTarget(event, '[data-maintenance]')) openStrip();
  else if (findClosestTarget(event, '[data-themes]')) app.go('themes');
  else if (closed !== undefined) {
    dismiss(closed);
    mountBanner(event.currentTarget as Element);
  }
}

export function mountBanner(place: Element | null): void {
  setHtml(place, bannerHtml());
  place?.addEventListener('click', handleClick);
}

/**
 * The notices at the top of the overview: maintenance, a diary stored only on this device, new sign-ins and one dated
 * event.
 */
import { app } from '../../app/app';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { listCurrentBanners, formatLastDayOfEvent, dismissBanner } from '../conditions/events';
import type { Maintenance, ScheduledEvent } from '../conditions/parse-conditions';
import { joinWithMiddleDots } from '../texts';
import { getCurrentMaintenance } from './maintenance';
import { handleSafariNoticeClick, renderSafariNotice } from './safari';
import { renderDismissButton, renderNoticeIcon, openMaintenanceDetails, describeMaintenanceEnd } from './notice-sheets';
import { handleNewSignInClick, renderNewSignIns } from './sign-ins';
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

export function renderMaintenanceStrip(): Markup {
  const state = getCurrentMaintenance();
  if (!state) return html``;
  const [title, line] = getMaintenanceTexts(state);
  return html`<button type="button" class="card strip" data-maintenance>${renderNoticeIcon('cloud', 'warn')}
    <span class="strip-t"><b>${title}</b><small>${renderDotSeparatedText([line])}</small></span>${icon('chevR', 'setting-go')}</button>`;
}

function renderEventBanner({ id, title, text, to, free }: ScheduledEvent): Markup {
  const ofSkin = free.some((item) => item.startsWith('theme:'));
  const choose = html`<div class="strip-acts"><button type="button" class="btn sm primary" data-themes>${T('Выбрать тему')}</button></div>`;
  return html`<section class="card strip" data-event="${id}">${renderNoticeIcon(ofSkin ? 'palette' : 'info', 'info')}
    <div class="strip-t"><b>${title}</b>${text && html`<span>${text}</span>`}<small>${T('До {d}', { d: formatLastDayOfEvent(to) })}</small></div>
    ${ofSkin && choose}${renderDismissButton(id)}</section>`;
}

export function renderBannerArea(): Markup {
  const [event] = listCurrentBanners();
  const strips = html`${renderMaintenanceStrip()}${renderSignedOutNotice() || renderSafariNotice()}${renderNewSignIns()}${event && renderEventBanner(event)}`;
  return strips.toString() ? html`<div class="win strips">${strips}</div>` : strips;
}

function handleClick(event: Event): void {
  if (handleNewSignInClick(event) || handleSignedOutNoticeClick(event) || handleSafariNoticeClick(event)) return;
  const closed = findClosestTarget(event, '[data-dismiss]')?.dataset['dismiss'];
  if (findClosestTarget(event, '[data-maintenance]')) openMaintenanceDetails();
  else if (findClosestTarget(event, '[data-themes]')) app.go('themes');
  else if (closed !== undefined) {
    dismissBanner(closed);
    mountBannerArea(event.currentTarget as Element);
  }
}

export function mountBannerArea(place: Element | null): void {
  setHtml(place, renderBannerArea());
  place?.addEventListener('click', handleClick);
}

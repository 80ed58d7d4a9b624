/** The card that the overview shows while the diary is empty. It describes the app and offers ways to begin. */
import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import { isManualEntryLocked } from '../../forms/manual-entry';
import { forms } from '../../forms/forms';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { QZ } from '../../foundation/qz';
import { keepBackdropAlignedToCard } from './align-backdrop';
import { $, vibrate, setHtml } from '../../foundation/ui/elements';
import { findClosestTarget } from '../../foundation/ui/click-delegation';

type Action = 'setup' | 'asset' | 'shipped' | 'restore';

const ACTIONS: Record<Action, () => void> = {
  setup: () => QZ.setup?.open('cats'),
  asset: () => forms.assetForm(),
  shipped: () => void app.applyPreload(),
  restore: () => QZ.forms?.restoreBackup?.(),
};

function renderActionButton(action: Action, label: string, iconName: string, className = '', isHidden = false): Markup {
  return html`<button type="button" class="btn ${className}" data-first="${action}" ${isHidden && html`hidden`}>${icon(iconName)}${label}</button>`;
}

export function getCategorySetupButtonLabel(): string {
  const hasCategories = engine.get()?.categories.some(({ fund }) => !fund);
  return hasCategories ? T('Категории и план') : T('Настроить портфель');
}

function renderActionButtons(): Markup {
  return html`${renderActionButton('setup', getCategorySetupButtonLabel(), 'layers', 'primary')}
    ${renderActionButton('asset', T('Добавить актив'), 'plus')}
    ${renderActionButton('shipped', T('Загрузить встроенные данные'), 'database', '', true)}
    ${renderActionButton('restore', T('Восстановить копию'), 'cloud', 'plain sm')}`;
}

async function showPreloadButton(host: HTMLElement): Promise<void> {
  const hasPreload = await app.checkPreload();
  const preloadButton = $('[data-first="shipped"]', host);
  if (hasPreload && preloadButton) preloadButton.hidden = false;
}

/**
 * Shifts the theme's background picture relative to the welcome card, in pixels. `under` moves the picture's horizon
 * down, and `beside` moves its landmark, such as a tower, to the right on wide screens.
 */
const BACKDROP_OFFSET = { under: 150, beside: 190 };

/**
 * Shows the card with the source of the portfolio's operations: a connected exchange account, a wallet, or the members
 * of a combined portfolio.
 */
function showConnectionCard(host: HTMLElement): () => void {
  setHtml(host, html`<div id="ov-banner"></div><div class="win onb">${QZ.apiui?.cardHtml()}</div>`);
  return keepBackdropAlignedToCard(host, $('.onb', host), BACKDROP_OFFSET);
}

/**
 * Shows the welcome card or, if the portfolio is filled automatically, the card with the source of its operations.
 * Keeps the theme's background picture aligned with the card. The returned function stops the alignment, but doesn't
 * remove the card.
 */
export function showWelcomeCardAndAlignBackdrop(host: HTMLElement): () => void {
  if (isManualEntryLocked()) return showConnectionCard(host);
  setHtml(
    host,
    html`<div id="ov-banner"></div><div class="win onb"><section class="card">
    <div class="onb-t">${app.logo()}<h2 class="title">Jovimar</h2></div>
    <p>${T('Портфель пока пуст. Задайте категории и план, добавьте активы — дальше приложение само считает стоимость, доход и отклонение от плана по котировкам в реальном времени.')}</p>
    <div class="onb-b">${renderActionButtons()}</div></section></div>`,
  );
  host.addEventListener('click', (event) => {
    const action = findClosestTarget(event, '[data-first]')?.dataset['first'];
    if (!action || !(action in ACTIONS)) return;
    vibrate();
    ACTIONS[action as Action]();
  });
  void showPreloadButton(host);
  return keepBackdropAlignedToCard(host, $('.onb', host), BACKDROP_OFFSET);
}

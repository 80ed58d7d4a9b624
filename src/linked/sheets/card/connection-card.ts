/**
 * The card with the state of the open portfolio's account connection. It is rendered from the stored connection and has
 * no state of its own.
 */
import { isUserSignedIn } from '../../../account/client/account-record';
import { renderWarningBox } from '../../../account/sheets/form-parts';
import { engine } from '../../../diary/engine';
import { sumpf } from '../../../app/sumpf';
import type { AccountConnection, EpochMilliseconds } from '../../../diary/types';
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../../foundation/text/markup';
import { getDayOfMoment } from '../../../foundation/time/clock';
import { formatDateWithYearUnlessCurrent } from '../../../foundation/time/date-text';
import { api } from '../../api';
import { hasChainHistory, shortenAddress } from '../../connection/chains';
import { getAccountConnectionStatus } from './connection-status';
import './connection-card.css';
import { renderAfterPointerUp } from '../../../foundation/ui/after-pointer-up';
import { setText, $$, $, createElementFromMarkup } from '../../../foundation/ui/elements';

/** Formats the day of a moment. The history of a wallet may be many years old. */
export function formatShortDate(moment: EpochMilliseconds): string {
  return formatDateWithYearUnlessCurrent(getDayOfMoment(moment));
}

export function getConnectionTitle(connection: AccountConnection): string {
  return api.isWallet(connection) ? api.linkName(connection) : `API · ${api.exName(connection.ex)}`;
}

function formatHistoryStart(connection: AccountConnection, since: EpochMilliseconds): string {
  if (api.isWallet(connection) && !hasChainHistory(connection.chain))
    return T('изменения баланса — с {d}', { d: formatShortDate(connection.created ?? since) });
  return connection.from
    ? T('история с {d}', { d: formatShortDate(connection.from) })
    : T('с {d}', { d: formatShortDate(since) });
}

function renderFacts(connection: AccountConnection): MarkupPart[] {
  const n = engine.get()?.ops.filter((op) => op.api).length ?? 0;
  const [what, counted] = api.isWallet(connection)
    ? [
        [T('Адрес {a}', { a: shortenAddress(connection.addr) }), T('публичные данные блокчейна')],
        T('операций: {n}', { n }),
      ]
    : [
        [
          T('Ключ {h}', { h: (api.keyFor(connection) ?? connection).hint ?? '' }),
          api.tradeOn(connection) ? T('торговля разрешена') : T('только чтение'),
        ],
        T('операций со счёта: {n}', { n }),
      ];
  const gaps = !api.isWallet(connection) && connection.gaps;
  return [
    what.join(' · '),
    connection.since && `${formatHistoryStart(connection, connection.since)} · ${counted}`,
    gaps && T('Поступлений без записи в истории: {n} — ключ не читает пополнения', { n: gaps }),
  ].filter(Boolean);
}

/** Explains why this device doesn't read the account. Returns false if it does. */
export function getReasonForNoUpdates(connection: AccountConnection): string | false {
  const hasNoKey = !api.isWallet(connection) && !api.keyFor(connection);
  // Another device with the key can only update this one through the user's account.
  if (api.retired(connection.ex) || (hasNoKey && !isUserSignedIn()))
    return T(
      'Портфель больше не обновляется со счёта. Его активы и операции сохранены; сделайте его обычным портфелем, чтобы менять их вручную.',
    );
  return (
    hasNoKey &&
    T(
      'Данные этого портфеля приходят с устройства, где подключён ключ (через облачную копию). Чтобы обновлять портфель и отсюда, подключите ключ и на этом устройстве.',
    )
  );
}

function renderButton(action: string, iconName: string, text: string, cls = ''): Markup {
  return html`<button type="button" class="btn sm ${cls}" data-${action}>${icon(iconName)}${text}</button>`;
}

function renderButtons(connection: AccountConnection): MarkupPart {
  const key = api.keyFor(connection)
    ? renderButton('apirelink', 'lock', T('Заменить ключ'))
    : renderButton('apirelink', 'lock', T('Подключить ключ'), 'primary');
  return [
    api.tradeOn(connection) && renderButton('apitrade', 'zap', T('Торговля'), 'primary'),
    !api.isWallet(connection) && !api.retired(connection.ex) && key,
    renderButton('apimenu', 'more', T('Ещё')),
  ];
}

/**
 * Renders the card of the open portfolio's account connection. For a combined portfolio, the card with its members is
 * returned instead. Empty for a portfolio that has no account connection.
 */
export function renderAccountConnectionCard(): Markup {
  if (sumpf.isSum()) return sumpf.cardHtml();
  const connection = api.link();
  if (!connection) return html``;
  const { cls, text } = getAccountConnectionStatus(connection);
  const reason = getReasonForNoUpdates(connection);
  const update = api.busyHistory()
    ? renderButton('apistop', 'close', T('Остановить загрузку'))
    : html`<button type="button" class="btn sm" data-apisync ${api.busy() && 'disabled'}>${icon('refresh')}${T('Обновить')}</button>`;
  return html`<section class="card api-card" data-apicard>
    <div class="card-head">${icon(api.isWallet(connection) ? 'wallet' : 'zap')}<h2 class="title">${getConnectionTitle(connection)}</h2>${!reason && update}</div>
    <p class="api-state" data-state="${cls}">${text}</p>
    <ul class="api-facts">${renderFacts(connection).map((line) => html`<li>${line}</li>`)}</ul>
    ${reason && renderWarningBox(reason)}<div class="au-actions">${renderButtons(connection)}</div>
    ${!api.retired(connection.ex) && html`<p class="hint">${api.handsOffText()}</p>`}</section>`;
}

function redrawCards(): void {
  let card: Markup | undefined;
  for (const element of $$('[data-apicard]')) {
    if (api.link()) element.replaceWith(createElementFromMarkup((card ??= renderAccountConnectionCard())));
    else element.remove();
  }
}

/**
 * Redraws the cards of the account connection. While the user holds down a finger or a mouse button, this waits for the
 * release.
 */
export function redrawConnectionCards(): void {
  renderAfterPointerUp(redrawCards);
}

/**
 * Updates the text of the connection's state. Called regularly, because the text contains a relative time, and because
 * a sync may have ended without an event.
 */
export function refreshConnectionCardStatus(): void {
  const connection = api.link();
  const line = connection && $('.api-state');
  if (!line) return;
  const { cls, text } = getAccountConnectionStatus(connection);
  if (line.dataset['state'] === cls) for (const element of $$('.api-state')) setText(element, text);
  else redrawConnectionCards();
}

/** The sheet that creates a portfolio of any kind. */
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html, type Markup } from '../../../foundation/text/markup';
import { QZ } from '../../../foundation/qz';
import { store } from '../../../foundation/store';
import { createAndOpenPortfolio, type NewPortfolioOptions } from '../../../diary/portfolios/edit-portfolios';
import { listPortfolios } from '../../../diary/registry/portfolio-registry';
import { isPortfolioNameTaken } from './rows';
import { runWhenTabBecomesLeader } from '../../../diary/portfolios/switch-portfolio';
import { renderPortfolioCheckboxes, toggleSelectedPortfolio } from './members';
import { vibrate, $, $$ } from '../../../foundation/ui/elements';
import { openSheet } from '../../../foundation/ui/sheets/sheets';
import { toast } from '../../../foundation/ui/toasts';
import { findClosestTarget } from '../../../foundation/ui/click-delegation';

type Sheet = ReturnType<typeof openSheet>;
type Kind = 'hand' | 'api' | 'wallet' | 'sum';
type CreatedHandler = (id: string) => void;

const FOCUS_MS = 250;
const SETUP_MS = 350;

interface KindCard {
  kind: Kind;
  icon: string;
  title: string;
  about: string;
}

const KINDS: readonly KindCard[] = [
  { kind: 'hand', icon: 'edit', title: 'Обычный', about: 'Активы и операции вы добавляете сами' },
  {
    kind: 'api',
    icon: 'zap',
    title: 'Через API биржи',
    about: 'OKX и Binance (через брокера): счёт сам заполняет портфель, доступ только на чтение',
  },
  {
    kind: 'wallet',
    icon: 'wallet',
    title: 'По адресу кошелька',
    about: 'Bitcoin, Ethereum и сети EVM, Tron, Solana, TON, Litecoin: баланс из блокчейна, без ключей',
  },
  {
    kind: 'sum',
    icon: 'layers',
    title: 'Общий портфель',
    about: 'Сумма нескольких портфелей: активы, история и графики вместе',
  },
];

/**
 * Explains that an exchange account can be connected only in the apps: a browser has no secure storage for an API key.
 */
const ONLY_IN_APPS =
  'Подключение по API доступно в приложении для Android и Windows: ключ хранится там в защищённом хранилище системы.';

function listCombinableIds(): string[] {
  return listPortfolios()
    .filter(({ kind }) => kind !== 'sum')
    .map(({ id }) => id);
}

interface Choice {
  kind: Kind;
  members: string[];
}

function kindsMarkup(offered: readonly KindCard[], chosen: Choice): Markup {
  const card = ({ kind, icon: name, title, about }: KindCard): Markup => {
    const isUnavailable = kind === 'api' && !QZ.api?.supported();
    return html`<button type="button" class="pf-kind" role="radio" aria-checked="${String(kind === chosen.kind)}" data-pfkind="${kind}" ${isUnavailable && html`disabled`}>${icon(name)}
      <span class="stretch"><b>${T(title)}</b><small>${T(isUnavailable ? ONLY_IN_APPS : about)}</small></span></button>`;
  };
  return html`<div class="field"><span class="field-l">${T('Тип портфеля')}</span>
      <div class="pf-kinds" role="radiogroup" aria-label="${T('Тип портфеля')}">${offered.map(card)}</div></div>
    <div class="field" id="pf-new-members" hidden><span class="field-l">${T('Какие портфели сложить')}</span>
      <div class="rows">${renderPortfolioCheckboxes(chosen.members)}</div></div>`;
}

function showKind(body: HTMLElement, kind: Kind): void {
  for (const card of $$('[data-pfkind]', body))
    card.setAttribute('aria-checked', String(card.dataset['pfkind'] === kind));
  $('#pf-new-members', body)?.toggleAttribute('hidden', kind !== 'sum');
}

function showHelp(): void {
  openSheet({
    title: T('Новый портфель'),
    body: html`<p class="sub">${T('У нового портфеля свои активы, категории, история и операции. Тема, язык, курс доллара, котировки и оповещения — общие. Переключаться между портфелями можно в меню — значок приложения слева вверху.')}</p>`,
    buttons: [{ text: T('Понятно'), cls: 'primary', onClick: (sheet) => sheet.close() }],
  });
}

/** Why the portfolio can't be created yet; null when it can. */
function findInputError(name: string, { kind, members }: Choice): string | null {
  if (!name) return T('Введите название');
  if (isPortfolioNameTaken(name)) return T('Портфель с таким названием уже есть');
  return kind === 'sum' && members.length < 2 ? T('Выберите хотя бы два портфеля') : null;
}

function createPortfolio(name: string, options: NewPortfolioOptions, message: string, after?: CreatedHandler): void {
  runWhenTabBecomesLeader(async () => {
    const id = createAndOpenPortfolio(name, options);
    if (id === null) return;
    after?.(id);
    if (!options.sum && QZ.setup?.needed()) setTimeout(() => QZ.setup?.open('cats', { noSkip: true }), SETUP_MS);
    if (await store.written()) toast(message, 'ok');
  });
}

function submit(sheet: Sheet, choice: Choice, after?: CreatedHandler): void {
  const name = $<HTMLInputElement>('input', sheet.body)?.value.trim() ?? '';
  const message = findInputError(name, choice);
  if (message !== null) {
    toast(message, 'err');
    return;
  }
  sheet.close();
  if (choice.kind === 'api') QZ.apiui?.connect({ name, after });
  else if (choice.kind === 'wallet') QZ.apiui?.wallet({ name, after });
  else if (choice.kind === 'sum')
    createPortfolio(name, { sum: choice.members }, T('Создан общий портфель «{n}»', { n: name }), after);
  else createPortfolio(name, {}, T('Создан портфель «{n}»', { n: name }), after);
}

/** Opens the sheet that creates a portfolio. `onCreated` gets the id of the new portfolio. */
export function openNewPortfolioSheet(onCreated?: CreatedHandler): void {
  const offered = KINDS.filter(({ kind }) => kind !== 'sum' || listCombinableIds().length > 1);
  const choice: Choice = { kind: 'hand', members: listCombinableIds() };
  const sheet = openSheet({
    title: T('Новый портфель'),
    body: html`<div class="form">
      <div class="field"><span class="field-l">${T('Название')}<button type="button" class="help-btn" data-pfhelp aria-label="${T('Что это?')}">?</button></span>
        <span class="in"><input id="pf-new-name" autocomplete="off" aria-label="${T('Название')}" placeholder="${T('Например, «Долгосрок» или «Семейный»')}"></span></div>
      ${kindsMarkup(offered, choice)}</div>`,
    buttons: [{ text: T('Создать'), cls: 'primary', icon: 'plus', onClick: (self) => submit(self, choice, onCreated) }],
  });
  setTimeout(() => $('#pf-new-name', sheet.body)?.focus(), FOCUS_MS);
  sheet.body.addEventListener('click', (event) => {
    const pressed = findClosestTarget(event, '[data-pfhelp], [data-pfkind], [data-sumpick]');
    const kind = pressed?.dataset['pfkind'] as Kind | undefined;
    if (pressed?.dataset['pfhelp'] !== undefined) showHelp();
    else if (pressed) {
      vibrate();
      if (kind) showKind(sheet.body, (choice.kind = kind));
      else choice.members = toggleSelectedPortfolio(pressed, choice.members);
    }
  });
}

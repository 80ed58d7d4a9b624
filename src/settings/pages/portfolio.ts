/** The settings page of the open portfolio, with the list of all portfolios. */
import { app } from '../../app/app';
import {
  renderSettingContentRow,
  renderSettingCard,
  renderSettingColumns,
  renderClickableSettingRow,
  renderSettingRow,
  renderSettingSwitch,
} from '../../app/kit/setting-rows';
import { vc } from '../../app/vc';
import { engine } from '../../diary/engine';
import { pf } from '../../app/pf';
import { runWhenTabBecomesLeader } from '../../diary/portfolios/switch-portfolio';
import { DEFAULT_PORTFOLIO_NAME } from '../../diary/registry/portfolio-registry';
import { sumpf } from '../../app/sumpf';
import { forms } from '../../forms/forms';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { apiui } from '../../linked/apiui';
import { getAccountConnection } from '../../linked/connection/account-connection';
import { isTradingAllowed } from '../../linked/orders/trade';
import { tour } from '../../views/tour/tour';
import { redrawSettingsPage, type SettingsPage } from '../frame/page';
import { $, vibrate, setText } from '../../foundation/ui/elements';
import { toast } from '../../foundation/ui/toasts';

const PORTFOLIO_KINDS = {
  sum: ['Общий портфель', 'Сумма нескольких портфелей — только просмотр'],
  wallet: ['По адресу кошелька', 'Баланс из блокчейна, без ключей'],
  exchange: ['Через API биржи', 'Счёт заполняет портфель сам, только чтение'],
  ordinary: ['Обычный', 'Активы и операции вы добавляете сами'],
} as const;

function getPortfolioKind(): keyof typeof PORTFOLIO_KINDS {
  if (sumpf.isSum()) return 'sum';
  const connection = getAccountConnection();
  if (!connection) return 'ordinary';
  return connection.chain ? 'wallet' : 'exchange';
}

/**
 * The card of the exchange account, the wallet or the other portfolios from which the open portfolio is filled. Empty
 * for an ordinary portfolio. Another module handles its clicks.
 */
function renderLinkedAccountCard(): MarkupPart {
  return getPortfolioKind() !== 'ordinary' && apiui.cardHtml();
}

function formatPortfolioValue(): string | false {
  const usd = app.live?.usd ?? pf.list().find(({ id }) => id === pf.current())?.usd;
  return Number.isFinite(usd) && vc.money(usd, app.live);
}

function renderOpenPortfolioCard(name: string): Markup {
  const [kind, about] = PORTFOLIO_KINDS[getPortfolioKind()];
  const money = formatPortfolioValue();
  return renderSettingCard({ title: T('Открытый портфель'), key: 'pfopen' }, [
    renderSettingContentRow(
      html`<label class="field"><span class="field-l">${T('Название открытого портфеля')}</span>
        <span class="in"><input id="pf-name-in" autocomplete="off" enterkeyhint="done" value="${T(name)}"></span></label>`,
      'pfname',
    ),
    renderSettingRow(
      // The note calls an exchange account read-only. The account's card shows whether trading is allowed.
      { key: 'pfkind', title: T('Тип портфеля'), note: !isTradingAllowed() && T(about) },
      html`<span class="badge">${T(kind)}</span>`,
    ),
    money &&
      renderSettingRow(
        { key: 'pfusd', title: T('Стоимость'), note: T('По текущим котировкам') },
        html`<b class="num">${money}</b>`,
      ),
  ]);
}

function renderPortfolioListCard(): Markup {
  const n = pf.count();
  const note = T(
    'Обычный, через API биржи, по адресу кошелька или общий — из нескольких. ✎ — переименовать или удалить; переключаться можно и в меню.',
  );
  return renderSettingCard(
    { title: n > 1 ? T('Портфели · {n}', { n }) : T('Портфели'), key: 'portfolios' },
    renderSettingContentRow(
      html`${pf.dropHtml(true, 'pf-list')}<button type="button" class="btn sm" data-pfnew>${icon('plus')}${T('Новый портфель')}</button><p class="hint">${note}</p>`,
    ),
  );
}

function renderLink(key: string, title: string, note: string): Markup {
  return renderClickableSettingRow({ key, title, note }, html`data-s="${key}"`);
}

function renderStructureCard(): Markup {
  const title = T('Категории и вкладка «Портфель»');
  const note = T('Выключено — активы одним списком, вкладка «Портфель» скрыта');
  const n = engine.get()?.categories.length ?? 0;
  return renderSettingCard({ title: T('Структура портфеля'), key: 'pfinside' }, [
    renderSettingSwitch({ key: 'usecats', title, note }, app.categoriesOn(), 'usecats'),
    app.categoriesOn() &&
      renderLink('cats', T('Категории и план структуры'), T('{n} категорий · доли по плану', { n })),
    getPortfolioKind() === 'ordinary' && renderLink('assets', T('Активы и символы'), T('Категория, тикер, архив')),
    renderLink('tour', T('Краткое обучение'), T('Показать подсказки по вкладкам ещё раз')),
  ]);
}

function toggleCategories(): void {
  app.setCategories(!app.categoriesOn());
  toast(
    app.categoriesOn()
      ? T('Категории включены — вкладка «Портфель» вернулась')
      : T('Категории выключены — вкладка «Портфель» скрыта'),
  );
}

export const portfolioSettingsPage: SettingsPage = {
  renderMarkup: ({ portfolioName }) =>
    renderSettingColumns(
      [renderLinkedAccountCard(), renderOpenPortfolioCard(portfolioName), renderPortfolioListCard()],
      [renderStructureCard()],
    ),
  onPricesChanged: (host) => setText($('[data-key=pfusd] .num', host), formatPortfolioValue() || ''),
  clickHandlers: {
    pfmenu: (id) => pf.menu(id, app.rerender),
    pftoggle(_, toggle) {
      vibrate();
      pf.toggleDrop(toggle);
    },
    pfopen(id) {
      if (id === pf.current()) return;
      vibrate();
      pf.open(id);
    },
    pfnew: () => pf.createDialog(),
    usecats: toggleCategories,
  },
  actions: {
    cats: () => forms.categoriesEditor(),
    assets: () => forms.assetsManager(),
    tour: () => tour.start(true),
  },
  onFieldEntered(field) {
    const [id, name] = [pf.current(), field.value.trim() || T(DEFAULT_PORTFOLIO_NAME)];
    field.value = name;
    runWhenTabBecomesLeader(() => {
      pf.rename(id, name);
      void app.saveChange();
      redrawSettingsPage();
    });
  },
};

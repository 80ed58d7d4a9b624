/** The menu of the exchanges on which a chart's pair is traded. */
import { T } from '../../../foundation/i18n';
import { html, type Markup, setInnerHtml } from '../../../foundation/text/markup';
import {
  closeMenuAndRestoreFocus,
  openMenu,
  positionBelowAnchor,
  moveFocusByNavigationKey,
} from '../../../foundation/ui/menus/menus';
import type { Listing } from '../../../market/average/average';
import { ex } from '../../../market/ex';
import { AVERAGE_EXCHANGE } from '../../../market/exchanges/exchanges';
import type { ChartExchangeSelection, ExchangeListing } from './chart-price-source';
import { vibrate, $$ } from '../../../foundation/ui/elements';
import { formatPrice } from '../../../foundation/text/numbers';

interface ExchangeChooser {
  readonly source: ChartExchangeSelection;
  setVenue(venue: ExchangeListing | null): void;
}

type ExchangeRow = Pick<Listing, 'ex' | 'sym' | 'p'>;

function renderExchangeRow({ ex: exchange, sym, p }: ExchangeRow, chosen: ExchangeListing | null): Markup {
  const average = exchange === AVERAGE_EXCHANGE;
  const on = exchange === (chosen?.ex ?? AVERAGE_EXCHANGE);
  const note = !average && ex.blocked(exchange) ? T('нет доступа в вашем регионе') : p ? formatPrice(p) : '';
  return html`<button type="button" class="vm-item ${on && 'on'}" role="option" aria-selected="${String(on)}" data-ex="${exchange}" data-sym="${sym}">
    <span>${ex.name(exchange)}${!average && ` · ${sym}`}<small class="num">${note}</small></span>${on && html`<i aria-hidden="true">✓</i>`}</button>`;
}

/**
 * Renders the menu's content. Without `listings`, the menu says that the list of exchanges is still loading.
 * `isIncomplete` means that some exchanges didn't respond.
 */
function renderMenuContent(
  chosen: ExchangeListing | null,
  average: number | null | undefined,
  listings?: readonly Listing[],
  isIncomplete = false,
): Markup {
  const rows: ExchangeRow[] =
    listings?.filter(({ ex: exchange, p, included }) => p || included || ex.blocked(exchange)) ?? [];
  if (listings && chosen && !rows.some((listed) => listed.ex === chosen.ex)) rows.push({ ...chosen, p: null });
  const none = isIncomplete ? T('Не удалось проверить список бирж') : T('Других бирж с этой парой нет');
  const note = listings ? rows.length === 0 && none : T('Загрузка…');
  const all = [{ ex: AVERAGE_EXCHANGE, sym: '', p: average ?? null }, ...rows].map((each) =>
    renderExchangeRow(each, chosen),
  );
  return html`<p class="vm-note">${T('Биржа графика')}</p>${all}${note && html`<p class="vm-note">${note}</p>`}`;
}

/**
 * Opens the menu of exchanges, or closes it if it is already open. Returns the menu's element, or null if the menu was
 * closed or the instrument has no average price of several exchanges. `onChoice` is called after the user has chosen an
 * exchange.
 */
export function openExchangeMenu(
  widget: ExchangeChooser,
  anchor: HTMLElement,
  onChoice?: () => void,
): HTMLElement | null {
  const { average, venue } = widget.source;
  if (!average) return null;
  const known = ex.aggregateInfo(average.sym)?.p;
  const menu = openMenu(anchor, {
    cls: 'chart-venues',
    content: renderMenuContent(venue, known),
    onKey: (event) => moveFocusByNavigationKey(event, $$('.chart-venues .vm-item')),
  });
  if (!menu) return null;
  const { element } = menu;
  const place = (): void => {
    positionBelowAnchor(element, anchor);
    element.style.left = `${Math.max(8, anchor.getBoundingClientRect().right - element.offsetWidth)}px`;
  };
  const fill = (listings: readonly Listing[], isIncomplete: boolean, price = known): void => {
    if (!element.isConnected) return;
    setInnerHtml(element, renderMenuContent(venue, price, listings, isIncomplete));
    place();
  };
  place();
  ex.venues(average.sym).then(
    (quote) => fill(quote.listings, quote.failures.length > 0, 'p' in quote ? quote.p : known),
    () => fill([], true),
  );
  element.addEventListener('click', ({ target }) => {
    const picked = target instanceof Element && target.closest<HTMLElement>('.vm-item');
    if (!picked) return;
    vibrate();
    closeMenuAndRestoreFocus(anchor, element, menu.close);
    widget.setVenue({ ex: picked.dataset['ex'] ?? AVERAGE_EXCHANGE, sym: picked.dataset['sym'] ?? '' });
    onChoice?.();
  });
  return element;
}

/** A sheet in which the user selects what a card shows. Nothing changes until the user presses "Показать". */
import { bindButtonClicks } from '../../../charts/widgets/chart-controls';
import type { Asset } from '../../../diary/types';
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { type Color, sanitizeColor, renderColorSwatch } from '../../../foundation/pictures/colors';
import { html, type Markup } from '../../../foundation/text/markup';
import { renderNoDataMessage } from './figure-markup';
import { reconcileHtml } from '../../../foundation/ui/reconcile-html';
import { openSheet } from '../../../foundation/ui/sheets/sheets';

export interface FilterOption {
  key: string;
  label: string;
  color?: Color;
}

/**
 * The contents of the sheet. All texts except the options' labels are Russian phrases, which are translated when they
 * are shown.
 */
interface CardFilter {
  title: string;
  /** Buttons that each select a set of options. */
  presets?: readonly (readonly [phrase: string, keys: readonly string[]])[];
  sections: readonly { title?: string; ticks: readonly FilterOption[]; mark?: string; grid?: true }[];
  /** The text that is shown when there is nothing to select. */
  emptyText?: string;
  selected: readonly string[];
  onApply(selectedKeys: ReadonlySet<string>): void;
}

export function getAssetColor(asset: Asset | null): Color {
  return sanitizeColor(asset?.color, '#9AA9C7');
}

export function formatAssetTickerAndName({ ticker, name }: Asset): string {
  return name && name !== ticker ? `${ticker} · ${name}` : ticker;
}

function renderFilter(
  { presets = [], sections, emptyText = 'Нет данных' }: CardFilter,
  selectedKeys: ReadonlySet<string>,
): Markup {
  const shownSections = sections.filter(({ ticks }) => ticks.length > 0);
  if (shownSections.length === 0) return renderNoDataMessage(emptyText);
  const buttons = presets.map(
    ([phrase], i) => html`<button type="button" class="btn sm" data-preset="${i}">${T(phrase)}</button>`,
  );
  const lists = shownSections.map(({ title, ticks, mark, grid }) => {
    const rows = ticks.map(
      ({ key, label, color }) => html`<button type="button" class="an-tick" role="checkbox" data-tick="${key}"
        aria-checked="${String(selectedKeys.has(key))}"><i class="tick">${icon('check')}</i>${color && renderColorSwatch(color)}<span class="ell">${label}</span>${mark && html`<small class="hint">${T(mark)}</small>`}</button>`,
    );
    return html`${title && html`<h3 class="an-section">${T(title)}</h3>`}<div class="an-ticks ${grid && 'grid'}">${rows}</div>`;
  });
  return html`${buttons.length > 0 && html`<div class="an-presets">${buttons}</div>`}${lists}`;
}

export function openCardFilter(filter: CardFilter): void {
  let selectedKeys = new Set(filter.selected);
  const abortController = new AbortController();
  const sheet = openSheet({
    title: T(filter.title),
    onClose: () => abortController.abort(),
    buttons: [
      {
        text: T('Показать'),
        cls: 'primary',
        icon: 'check',
        onClick() {
          sheet.close();
          filter.onApply(selectedKeys);
        },
      },
    ],
  });
  const draw = (): unknown => reconcileHtml(sheet.body, renderFilter(filter, selectedKeys));
  bindButtonClicks(sheet.body, abortController.signal, {
    tick(key) {
      if (!selectedKeys.delete(key)) selectedKeys.add(key);
      draw();
    },
    preset(index) {
      selectedKeys = new Set(filter.presets?.[Number(index)]?.[1]);
      draw();
    },
  });
  draw();
}

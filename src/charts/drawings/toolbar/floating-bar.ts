/** The bar with the buttons of the selected drawing, over the chart. */
import { T } from '../../../foundation/i18n';
import { html, type Markup } from '../../../foundation/text/markup';
import { el, haptic } from '../../../foundation/ui/elements';
import { closePop, popDone, popSet } from '../../../foundation/ui/menus/popover';
import { renew } from '../../../foundation/ui/reconcile-html';
import { alertOf, supportsAlert, toggleAlert } from '../edits/alerts';
import type { DrawingBoard, StyleMenu } from '../edits/drawing-board';
import { duplicate, remove, restyle, undoOrRedo } from '../edits/edits';
import { renderDrawingIconButton, renderToolIcon } from '../sheets/icons';
import {
  getDashOptions,
  syncInputPreview,
  renderOpacitySlider,
  type StyleOption,
  palette,
  getWidthOptions,
} from '../sheets/style-fields';
import { editDrawing } from '../sheets/settings-sheet';
import type { Drawing, DrawingPatch } from '../tools/drawing';
import { getDashPattern, type DrawingStyle, styleOf } from '../tools/style';
import { DEF } from '../tools/tools';
import './floating-bar.css';

/**
 * These names double as the `data-ckf` values of the buttons that open the menus, which is how
 * `act` recognizes such a button.
 */
const POPS: readonly StyleMenu[] = ['color', 'width', 'dash'];

function lineList(field: 'w' | 'dash', options: readonly StyleOption[], style: DrawingStyle): Markup {
  const items = options.map(([value, label]) => {
    // Each sample shows one property alone: the width list draws solid lines, and the dash list
    // draws every pattern 2 wide. The mark for the current option compares with the drawing's real
    // style, not with the sample.
    const sample = { ...style, w: 2, dash: 0, [field]: value };
    const line = html`<path d="M3 6H45" stroke-width="${sample.w}" stroke-dasharray="${getDashPattern(sample).join(' ')}"/>`;
    return html`<button type="button" class="vm-item ${value === style[field] && 'on'}" data-${field}="${value}"><svg class="ck-sample" viewBox="0 0 48 12" aria-hidden="true">${line}</svg>${label}</button>`;
  });
  return html`${items}`;
}

function popMarkup(pop: StyleMenu, style: DrawingStyle): Markup {
  if (pop === 'color') return html`${palette('color', style.color)}${renderOpacitySlider(style.opacity)}`;
  return pop === 'width' ? lineList('w', getWidthOptions(), style) : lineList('dash', getDashOptions(), style);
}

function button(act: string, picture: string | Markup, label: string, on?: boolean): Markup {
  return renderDrawingIconButton(
    html`data-ckf="${act}"`,
    typeof picture === 'string' ? renderToolIcon(picture) : picture,
    label,
    on,
  );
}

/**
 * Builds the whole bar from the current state on each call. Buttons that don't apply are left out:
 * a text has no line to style, and undo needs a recorded step.
 */
function barMarkup(board: DrawingBoard, drawing: Drawing): Markup {
  const { type, id } = drawing;
  const { pop } = board;
  const style = styleOf(drawing);
  const hasLine = type !== 'text';
  const [alert, lock] = [alertOf(board, id) !== null, Boolean(drawing.lock)];
  const buttons = [
    button('color', html`<i class="ck-dot" style="--swatch:${style.color}"></i>`, T('Цвет'), pop === 'color'),
    hasLine && button('width', 'width', T('Толщина линии'), pop === 'width'),
    hasLine && button('dash', 'dash', T('Вид линии'), pop === 'dash'),
    button('edit', 'edit', T('Настройки рисунка')),
    supportsAlert(type) &&
      button('alert', 'bell', alert ? T('Выключить оповещение') : T('Оповещение при пересечении цены'), alert),
    board.onOrder && DEF[type].level && button('order', 'order', T('Ордер по линии')),
    html`<i class="ck-sep"></i>`,
    board.history.undo.length > 0 && button('undo', 'undo', T('Отменить последнее изменение')),
    button('lock', lock ? 'lock' : 'unlock', lock ? T('Разблокировать') : T('Закрепить'), lock),
    button('copy', 'copy', T('Копировать')),
    button('remove', 'clear', T('Удалить')),
  ];
  // With another colour the menu is a new element, because an input that the user has changed ignores a new `value`
  // attribute.
  const list =
    pop &&
    html`<div class="ck-pop venue-menu" data-pop="${pop}" data-of="${style.color}">${popMarkup(pop, style)}</div>`;
  return html`<div class="ck-row"><span class="ck-name ell">${T(DEF[type].name)}</span>${buttons}</div>${list}`;
}

/**
 * For a text, `textColor` is set as well, so that a text colour chosen earlier doesn't outlast the
 * new pick.
 */
function colored({ type }: Drawing, color: string): DrawingPatch {
  return type === 'text' ? { color, textColor: color } : { color };
}

function act(board: DrawingBoard, drawing: Drawing, clicked: HTMLElement): void {
  const { id } = drawing;
  const { ckf, swatch, w, dash } = clicked.dataset;
  // Pressing the button of the open menu closes it, and pressing another menu's button switches to
  // that one. With 'color' open, 'color' gives null and 'width' gives 'width'. Any other button,
  // including a swatch or a line option, matches no menu and so closes the open one.
  board.pop = POPS.find((pop) => pop === ckf && pop !== board.pop) ?? null;
  // Dataset values are strings, so the solid line's "0" is truthy and still reaches the `dash`
  // branch. They become numbers only when passed on.
  if (swatch) restyle(board, id, colored(drawing, swatch));
  else if (w) restyle(board, id, { w: Number(w) });
  else if (dash) restyle(board, id, { dash: Number(dash) });
  else if (ckf === 'edit') editDrawing(board, id);
  else if (ckf === 'alert') toggleAlert(board, id);
  else if (ckf === 'undo') undoOrRedo(board, 'undo');
  else if (ckf === 'lock') restyle(board, id, { lock: !drawing.lock });
  else if (ckf === 'copy') duplicate(board, id);
  else if (ckf === 'remove') remove(board, id);
  else if (ckf === 'order') {
    // The button is measured before `board.show()` runs, while it still stands where it was
    // pressed. The coordinates are relative to the window, 6 px under the button.
    const { left, bottom } = clicked.getBoundingClientRect();
    board.onOrder?.(drawing, left, bottom + 6);
  }
  board.show();
}

/**
 * Keeps at most one bar element for the board. `sync` is meant to run after any change of the
 * selection, the style or the open menu: it creates the element when first needed, updates it in
 * place afterwards, and removes it when nothing is selected.
 */
export class FloatingBar {
  private element: HTMLElement | null = null;

  constructor(private readonly board: DrawingBoard) {}

  sync(): void {
    const drawing = this.board.selected();
    if (!drawing) return this.remove();
    this.element ??= this.make();
    renew(this.element, barMarkup(this.board, drawing));
    this.place();
    this.takeTurn(this.element);
  }

  /** Registers the open style menu as the page's open popover, so that opening another popover closes this menu. */
  private takeTurn(element: HTMLElement): void {
    const { board } = this;
    // The bar's own entry is ended before `closePop()`, because its callback sets `board.pop` to
    // null and would close the menu that is about to be registered.
    popDone(element);
    if (!board.pop) return;
    closePop();
    popSet(element, null, () => {
      board.pop = null;
      board.show();
    });
  }

  /** Places the bar just under the legend, whose height may change. */
  place(): void {
    // Without a layout the legend's height counts as 0, so the bar stands at 6px; a `padT` of 40.4
    // gives 46px. Does nothing while there is no bar.
    this.element?.style.setProperty('--top', `${Math.round((this.board.chart.layout?.padT ?? 0) + 6)}px`);
  }

  /**
   * Clearing the field lets the next `sync` build a new bar. Calling this without a bar is
   * harmless.
   */
  remove(): void {
    if (this.element) popDone(this.element);
    this.element?.remove();
    this.element = null;
  }

  /**
   * The listeners sit on the container and look up the selected drawing when an event arrives, so
   * they keep working when the buttons are renewed or another drawing is selected.
   */
  private make(): HTMLElement {
    const { board } = this;
    const element = el(html`<div class="ck-float"></div>`);
    element.addEventListener('click', (event) => {
      // A click may land on the icon inside a button, so the enclosing button is looked up. Clicks
      // between the buttons are left to propagate.
      const pressed = (event.target as Element).closest('button');
      const drawing = board.selected();
      if (!pressed || !drawing) return;
      event.stopPropagation();
      haptic();
      act(board, drawing, pressed);
    });
    element.addEventListener('input', ({ target }) => syncInputPreview(target as HTMLInputElement));
    // While a value is being dragged, `input` only updates the preview; the drawing is restyled on
    // `change`, when the value is committed. Any input not named 'color' is taken as the opacity
    // slider, whose 45 becomes 0.45.
    element.addEventListener('change', ({ target }) => {
      const { name, value } = target as HTMLInputElement;
      const drawing = board.selected();
      if (drawing)
        restyle(board, drawing.id, name === 'color' ? colored(drawing, value) : { opacity: Number(value) / 100 });
    });
    board.chart.el.append(element);
    return element;
  }
}

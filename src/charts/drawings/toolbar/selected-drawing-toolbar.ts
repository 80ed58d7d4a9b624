/**
 * The toolbar over the chart that changes the selected drawing: its style, settings, alert and lock. It also copies and
 * removes the drawing.
 */
import { T } from '../../../foundation/i18n';
import { html, type Markup } from '../../../foundation/text/markup';
import { createElementFromMarkup, vibrate } from '../../../foundation/ui/elements';
import { closePopover, unregisterPopover, registerPopover } from '../../../foundation/ui/menus/popover';
import { reconcileHtml } from '../../../foundation/ui/reconcile-html';
import { getEnabledDrawingAlert, canDrawingHaveAlert, toggleDrawingAlert } from '../edits/drawing-alerts';
import type { DrawingEditor, StyleMenu } from '../edits/drawing-editor';
import { duplicateDrawing, removeDrawing, applyDrawingPatch, undoOrRedo } from '../edits/edit-drawings';
import { renderDrawingIconButton, renderToolIcon } from '../sheets/drawing-icons';
import {
  getDashOptions,
  updateStyleFieldPreview,
  renderOpacitySlider,
  type StyleOption,
  renderColorPalette,
  getLineWidthOptions,
} from '../sheets/style-fields';
import { openDrawingSettings } from '../sheets/drawing-settings-sheet';
import type { Drawing, DrawingPatch } from '../tools/drawing';
import { getDashPattern, type DrawingStyle, getDrawingStyle } from '../tools/drawing-style';
import { DRAWING_TOOLS } from '../tools/drawing-tools';
import './selected-drawing-toolbar.css';

/**
 * These names serve both as values of `editor.pop` and as the `data-ckf` of the buttons that open
 * the menus. `handleButton` compares the two, so a new style menu needs the same name in both
 * places.
 */
const STYLE_MENUS: readonly StyleMenu[] = ['color', 'width', 'dash'];

/**
 * Renders one button with a sample line for each option. The `data-w` or `data-dash` attribute
 * holds the value that `handleButton` reads back after a click.
 */
function renderLineOptions(field: 'w' | 'dash', options: readonly StyleOption[], style: DrawingStyle): Markup {
  const items = options.map(([value, label]) => {
    // The sample starts from width 2 and a solid line, and then only the listed field is replaced.
    // Options therefore differ in that one property, whatever the drawing's own style is. For
    // example, dash 1 is drawn at width 2, so its pattern of 7 and 5 is multiplied by 1.4 and
    // gives about 9.8 and 7.
    const sample = { ...style, w: 2, dash: 0, [field]: value };
    const line = html`<path d="M3 6H45" stroke-width="${sample.w}" stroke-dasharray="${getDashPattern(sample).join(' ')}"/>`;
    return html`<button type="button" class="vm-item ${value === style[field] && 'on'}" data-${field}="${value}"><svg class="ck-sample" viewBox="0 0 48 12" aria-hidden="true">${line}</svg>${label}</button>`;
  });
  return html`${items}`;
}

function renderStyleMenu(pop: StyleMenu, style: DrawingStyle): Markup {
  if (pop === 'color') return html`${renderColorPalette('color', style.color)}${renderOpacitySlider(style.opacity)}`;
  return pop === 'width'
    ? renderLineOptions('w', getLineWidthOptions(), style)
    : renderLineOptions('dash', getDashOptions(), style);
}

/**
 * A string as the picture is the name of a tool icon, while ready markup is used as it is. The
 * colour button needs the second form, because its picture is a dot in the drawing's current
 * colour.
 */
function renderButton(act: string, picture: string | Markup, label: string, on?: boolean): Markup {
  return renderDrawingIconButton(
    html`data-ckf="${act}"`,
    typeof picture === 'string' ? renderToolIcon(picture) : picture,
    label,
    on,
  );
}

function renderSelectedDrawingToolbar(editor: DrawingEditor, drawing: Drawing): Markup {
  const { type, id } = drawing;
  const { pop } = editor;
  const style = getDrawingStyle(drawing);
  // A text drawing has no line, so it gets neither the width button nor the dash button.
  const hasLine = type !== 'text';
  // Both flags set the pressed look of their button and also choose its label, which names what
  // the next click will do.
  const [alert, lock] = [getEnabledDrawingAlert(editor, id) !== null, Boolean(drawing.lock)];
  const buttons = [
    renderButton('color', html`<i class="ck-dot" style="--swatch:${style.color}"></i>`, T('Цвет'), pop === 'color'),
    hasLine && renderButton('width', 'width', T('Толщина линии'), pop === 'width'),
    hasLine && renderButton('dash', 'dash', T('Вид линии'), pop === 'dash'),
    renderButton('edit', 'edit', T('Настройки рисунка')),
    canDrawingHaveAlert(type) &&
      renderButton('alert', 'bell', alert ? T('Выключить оповещение') : T('Оповещение при пересечении цены'), alert),
    editor.onOrder && DRAWING_TOOLS[type].level && renderButton('order', 'order', T('Ордер по линии')),
    html`<i class="ck-sep"></i>`,
    editor.history.undo.length > 0 && renderButton('undo', 'undo', T('Отменить последнее изменение')),
    renderButton('lock', lock ? 'lock' : 'unlock', lock ? T('Разблокировать') : T('Закрепить'), lock),
    renderButton('copy', 'copy', T('Копировать')),
    renderButton('remove', 'clear', T('Удалить')),
  ];
  // With another colour the menu is a new element, because an input that the user has changed ignores a new `value`
  // attribute.
  const list =
    pop &&
    html`<div class="ck-pop venue-menu" data-pop="${pop}" data-of="${style.color}">${renderStyleMenu(pop, style)}</div>`;
  return html`<div class="ck-row"><span class="ck-name ell">${T(DRAWING_TOOLS[type].name)}</span>${buttons}</div>${list}`;
}

/**
 * A text drawing gets both colours at once. `getDrawingStyle` prefers a valid stored `textColor`
 * over `color`, so a patch with `color` alone could leave an older text colour in use.
 */
function createColorPatch({ type }: Drawing, color: string): DrawingPatch {
  return type === 'text' ? { color, textColor: color } : { color };
}

/**
 * Carries out a click on a button of the toolbar or of its open style menu. The button's data
 * attributes say which it is: `ckf` names an action, while `swatch`, `w` and `dash` carry a new
 * style value.
 */
function handleButton(editor: DrawingEditor, drawing: Drawing, clicked: HTMLElement): void {
  const { id } = drawing;
  // Dataset values are strings, so the solid line's "0" still counts as present in the checks
  // below. They become numbers only when the patch is made.
  const { ckf, swatch, w, dash } = clicked.dataset;
  // A second click on the same menu button closes its menu, and a click on another menu button
  // switches to that menu. With 'color' open, 'color' gives null and 'width' gives 'width'. Other
  // buttons match no name, so picking a width or running an action closes the menu as well.
  editor.pop = STYLE_MENUS.find((pop) => pop === ckf && pop !== editor.pop) ?? null;
  if (swatch) applyDrawingPatch(editor, id, createColorPatch(drawing, swatch));
  else if (w) applyDrawingPatch(editor, id, { w: Number(w) });
  else if (dash) applyDrawingPatch(editor, id, { dash: Number(dash) });
  else if (ckf === 'edit') openDrawingSettings(editor, id);
  else if (ckf === 'alert') toggleDrawingAlert(editor, id);
  else if (ckf === 'undo') undoOrRedo(editor, 'undo');
  else if (ckf === 'lock') applyDrawingPatch(editor, id, { lock: !drawing.lock });
  else if (ckf === 'copy') duplicateDrawing(editor, id);
  else if (ckf === 'remove') removeDrawing(editor, id);
  else if (ckf === 'order') {
    // The order callback gets window coordinates: the left edge of the button and a point 6 pixels
    // below it.
    const { left, bottom } = clicked.getBoundingClientRect();
    editor.onOrder?.(drawing, left, bottom + 6);
  }
  // `editor.pop` was changed above without any rendering, so this call is needed even when the
  // click did no more than open or close a menu.
  editor.show();
}

/**
 * Owns the toolbar's element, which exists only while a drawing is selected. The element is
 * created once and then reconciled with new markup, so its listeners stay attached when the
 * selection moves to another drawing. For that reason they ask the editor for the selected drawing
 * at the time of each event.
 */
export class SelectedDrawingToolbar {
  private element: HTMLElement | null = null;

  constructor(private readonly editor: DrawingEditor) {}

  /**
   * Brings the toolbar in line with the editor's state: removes it when nothing is selected, and
   * otherwise creates it if needed, updates its content and position, and registers the open style
   * menu. It can be called repeatedly.
   */
  sync(): void {
    const drawing = this.editor.selected();
    if (!drawing) return this.remove();
    this.element ??= this.createElement();
    reconcileHtml(this.element, renderSelectedDrawingToolbar(this.editor, drawing));
    this.place();
    this.registerStyleMenu(this.element);
  }

  /** Registers the open style menu as the page's open popover, so that opening another popover closes this menu. */
  private registerStyleMenu(element: HTMLElement): void {
    const { editor } = this;
    // The earlier registration must go first. Otherwise `closePopover` below would act on this
    // toolbar's own menu and close it, instead of closing a popover opened elsewhere.
    unregisterPopover(element);
    if (!editor.pop) return;
    closePopover();
    // The editor holds the state of the menu, so closing it means clearing `pop` and showing the
    // drawings again, not removing an element here.
    registerPopover(element, null, () => {
      editor.pop = null;
      editor.show();
    });
  }

  /** Places the toolbar just under the legend, whose height can change. */
  place(): void {
    // Before the chart has a layout, the padding counts as 0 and the toolbar stands 6 pixels from
    // the top. A padding of 24.4 gives 30.4, which is rounded to 30.
    this.element?.style.setProperty('--top', `${Math.round((this.editor.chart.layout?.padT ?? 0) + 6)}px`);
  }

  /**
   * Unregisters the popover while the element is still known, because the element identifies the
   * registration. Calling this without a toolbar does nothing.
   */
  remove(): void {
    if (this.element) unregisterPopover(this.element);
    this.element?.remove();
    this.element = null;
  }

  private createElement(): HTMLElement {
    const { editor } = this;
    const element = createElementFromMarkup(html`<div class="ck-float"></div>`);
    // One listener on the container serves all buttons, including those of menus that are rendered
    // later.
    element.addEventListener('click', (event) => {
      const pressed = (event.target as Element).closest('button');
      const drawing = editor.selected();
      if (!pressed || !drawing) return;
      // Only a handled button click is kept from the chart element that contains the toolbar.
      // Clicks between the buttons have already returned above and go on bubbling.
      event.stopPropagation();
      vibrate();
      handleButton(editor, drawing, pressed);
    });
    // `input` fires continuously while a slider or colour field is being moved, so it updates just
    // the preview. The drawing is patched on `change`, when the value is committed.
    element.addEventListener('input', ({ target }) => updateStyleFieldPreview(target as HTMLInputElement));
    element.addEventListener('change', ({ target }) => {
      // Every field not named 'color' is treated as the opacity slider, whose percentage becomes a
      // fraction: 45 is stored as 0.45. Another kind of input would need its own case here.
      const { name, value } = target as HTMLInputElement;
      const drawing = editor.selected();
      if (drawing)
        applyDrawingPatch(
          editor,
          drawing.id,
          name === 'color' ? createColorPatch(drawing, value) : { opacity: Number(value) / 100 },
        );
    });
    editor.chart.el.append(element);
    return element;
  }
}

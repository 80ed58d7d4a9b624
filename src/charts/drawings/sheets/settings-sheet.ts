/**
 * The settings sheet of a drawing. It changes only the fields that the user has edited, because the others show rounded
 * prices and times.
 */
import { T } from '../../../foundation/i18n';
import { parseNum } from '../../../foundation/text/parse-number';
import { toggleSwitch } from '../../../foundation/ui/choices';
import { $, $$ } from '../../../foundation/ui/elements';
import { selectOnFocus } from '../../../foundation/ui/select-on-focus';
import { type Sheet, openSheet } from '../../../foundation/ui/sheets/sheets';
import { alertOf, supportsAlert, toggleAlert } from '../edits/alerts';
import type { DrawingBoard } from '../edits/drawing-board';
import { updateDrawing } from '../edits/edits';
import type { Drawing, DrawingPatch, DrawingPoints } from '../tools/drawing';
import { isColor, styleOf } from '../tools/style';
import { DEF } from '../tools/tools';
import { syncInputPreview } from './style-fields';
import { renderDrawingSettings, getEditablePoints } from './settings-markup';
import { bindTabs } from './tabs';
import './sheets.css';

type Field = HTMLInputElement | HTMLSelectElement;
/** The values that the user has changed, by the names of their fields. */
type Edited = ReadonlyMap<string, string>;

const openOf = new WeakMap<DrawingBoard, Sheet>();

function editedPoints(drawing: Drawing, edited: Edited): DrawingPoints {
  const stored = getEditablePoints(drawing);
  const points = stored.map(({ t, v }, at) => {
    const [time, price] = [edited.get(`t${at}`), edited.get(`v${at}`)];
    return { t: time === undefined ? t : Date.parse(`${time}Z`), v: price === undefined ? v : parseNum(price) };
  });
  if (![...edited.keys()].some((name) => /^[tv]\d/.test(name))) return {};
  return drawing.type === 'brush' ? { pts: points } : { a: points[0], b: points[1] };
}

function patchOf(drawing: Drawing, edited: Edited): DrawingPatch {
  // These three are always included: accepting the sheet makes them the default style for new drawings of the tool.
  const { color, w, dash } = styleOf(drawing);
  const patch: DrawingPatch = { color, w, dash, ...editedPoints(drawing, edited) };
  for (const name of ['color', 'textColor', 'text'] as const) patch[name] = edited.get(name) ?? patch[name];
  if (edited.has('off')) patch.off = parseNum(edited.get('off'));
  // These fields are selects and number inputs, whose values don't depend on the language.
  for (const name of ['w', 'dash', 'textSize', 'minTf', 'maxTf'] as const)
    if (edited.has(name)) patch[name] = Number(edited.get(name));
  if (edited.has('opacity')) patch.opacity = Number(edited.get('opacity')) / 100;
  return patch;
}

class SettingsForm {
  private readonly fields: Field[];
  private readonly shownAtFirst: Map<Field, string>;
  private readonly openTabOf: (inside: Element) => void;

  constructor(
    private readonly root: HTMLElement,
    private readonly opened: Drawing,
  ) {
    this.fields = $$<Field>('input, select', root);
    this.shownAtFirst = new Map(this.fields.map((field) => [field, field.value]));
    this.openTabOf = bindTabs(root);
    selectOnFocus(root);
    root.addEventListener('click', ({ target }) => this.pressed(target as Element));
    root.addEventListener('input', ({ target }) => target instanceof HTMLInputElement && this.changed(target));
  }

  private pressed(target: Element): void {
    const toggle = target.closest('.toggle');
    if (toggle) toggleSwitch(toggle);
    const color = target.closest<HTMLElement>('[data-swatch]')?.dataset['swatch'];
    const input = target.closest('.cd-palette')?.querySelector('input');
    if (!color || !input) return;
    input.value = color;
    this.changed(input);
  }

  private changed(input: HTMLInputElement): void {
    syncInputPreview(input);
    // The text has the colour of the line until the user chooses another.
    const ofText = $<HTMLInputElement>('[name="textColor"]', this.root);
    if (input.name !== 'color' || !ofText || isColor(this.opened.textColor) || this.isEdited(ofText)) return;
    ofText.value = input.value;
    this.shownAtFirst.set(ofText, ofText.value);
    syncInputPreview(ofText);
  }

  private isEdited(field: Field): boolean {
    return field.value !== this.shownAtFirst.get(field);
  }

  /** Returns null if a field is invalid, and shows the browser's message at that field. */
  edited(): Edited | null {
    const edited = this.fields.filter((field) => this.isEdited(field));
    const wrong = edited.find((field) => !field.checkValidity());
    if (!wrong) return new Map(edited.map(({ name, value }) => [name, value]));
    this.openTabOf(wrong);
    wrong.reportValidity();
    return null;
  }

  /** Returns undefined if the sheet has no such switch. */
  switchedOn(name: string): boolean | undefined {
    return $(`[data-cd-${name}]`, this.root)?.classList.contains('on');
  }

  refuse(): void {
    const line = $('.cd-error', this.root);
    if (!line) return;
    line.hidden = false;
    line.textContent = T('Проверьте координаты и диапазон таймфреймов');
    line.scrollIntoView({ block: 'nearest' });
  }
}

/** Opens the settings of a drawing. If settings are already open for this chart, returns that sheet. */
export function editDrawing(board: DrawingBoard, id: string): Sheet | null {
  const open = openOf.get(board);
  if (open && !open.closed) return open;
  const opened = board.find(id);
  if (!opened) return null;
  const hadAlert = supportsAlert(opened.type) ? alertOf(board, id) !== null : null;

  const submit = (): void => {
    const edited = form.edited();
    if (!edited) return;
    const drawing = board.find(id);
    if (!drawing) return handle.close();
    const showText = form.switchedOn('show-text');
    const patch = { ...patchOf(drawing, edited), ...(showText !== (opened.showText !== false) && { showText }) };
    if (!updateDrawing(board, id, patch)) return form.refuse();
    // The alert may have fired while the sheet was open, so it changes only if the user has moved the switch.
    const wantsAlert = form.switchedOn('alert') ?? null;
    if (wantsAlert !== hadAlert && wantsAlert !== (alertOf(board, id) !== null)) toggleAlert(board, id);
    handle.close();
  };
  const handle = openSheet({
    title: T(DEF[opened.type].name),
    cls: 'cd-sheet',
    body: renderDrawingSettings(opened, board.locked(opened), hadAlert),
    buttons: [
      { text: T('Отмена'), onClick: (self) => self.close() },
      { text: T('ОК'), cls: 'primary', onClick: submit },
    ],
  });
  const form = new SettingsForm(handle.body, opened);
  openOf.set(board, handle);
  return handle;
}

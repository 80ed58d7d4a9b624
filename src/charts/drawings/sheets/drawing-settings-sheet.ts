/**
 * The settings sheet of a drawing. A price or a time changes only if the user has edited its field, because the fields
 * show rounded values.
 */
import { T } from '../../../foundation/i18n';
import { parseTypedNumber } from '../../../foundation/text/parse-number';
import { toggleSwitch } from '../../../foundation/ui/choices';
import { $, $$ } from '../../../foundation/ui/elements';
import { selectOnFocus } from '../../../foundation/ui/select-on-focus';
import { type Sheet, openSheet } from '../../../foundation/ui/sheets/sheets';
import { getEnabledDrawingAlert, canDrawingHaveAlert, toggleDrawingAlert } from '../edits/drawing-alerts';
import type { DrawingEditor } from '../edits/drawing-editor';
import { applyDrawingPatchIfValid } from '../edits/edit-drawings';
import type { Drawing, DrawingPatch, DrawingPoints } from '../tools/drawing';
import { isHexColor, getDrawingStyle } from '../tools/drawing-style';
import { DRAWING_TOOLS } from '../tools/drawing-tools';
import { updateStyleFieldPreview } from './style-fields';
import { renderDrawingSettings, getEditablePoints } from './drawing-settings-markup';
import { bindTabs } from './tabs';
import './sheets.css';

type Field = HTMLInputElement | HTMLSelectElement;
/** The values that the user has changed, by the names of their fields. */
type EditedFields = ReadonlyMap<string, string>;

const openSheets = new WeakMap<DrawingEditor, Sheet>();

function getEditedPoints(drawing: Drawing, edited: EditedFields): DrawingPoints {
  const stored = getEditablePoints(drawing);
  const points = stored.map(({ t, v }, at) => {
    const [time, price] = [edited.get(`t${at}`), edited.get(`v${at}`)];
    return { t: time === undefined ? t : Date.parse(`${time}Z`), v: price === undefined ? v : parseTypedNumber(price) };
  });
  if (![...edited.keys()].some((name) => /^[tv]\d/.test(name))) return {};
  return drawing.type === 'brush' ? { pts: points } : { a: points[0], b: points[1] };
}

function createPatch(drawing: Drawing, edited: EditedFields): DrawingPatch {
  // The colour, the width and the dash pattern are always included, because accepting the sheet makes them the default
  // style for new drawings of this tool.
  const { color, w, dash } = getDrawingStyle(drawing);
  const patch: DrawingPatch = { color, w, dash, ...getEditedPoints(drawing, edited) };
  for (const name of ['color', 'textColor', 'text'] as const) patch[name] = edited.get(name) ?? patch[name];
  if (edited.has('off')) patch.off = parseTypedNumber(edited.get('off'));
  // These fields are selects and number inputs. Their values have the same format in every language, so `Number` can
  // read them.
  for (const name of ['w', 'dash', 'textSize', 'minTf', 'maxTf'] as const)
    if (edited.has(name)) patch[name] = Number(edited.get(name));
  if (edited.has('opacity')) patch.opacity = Number(edited.get('opacity')) / 100;
  return patch;
}

class DrawingSettingsForm {
  private readonly fields: Field[];
  private readonly initialValues: Map<Field, string>;
  private readonly openTabWith: (inside: Element) => void;

  constructor(
    private readonly root: HTMLElement,
    private readonly opened: Drawing,
  ) {
    this.fields = $$<Field>('input, select', root);
    this.initialValues = new Map(this.fields.map((field) => [field, field.value]));
    this.openTabWith = bindTabs(root);
    selectOnFocus(root);
    root.addEventListener('click', ({ target }) => this.handleClick(target as Element));
    root.addEventListener('input', ({ target }) => target instanceof HTMLInputElement && this.handleInput(target));
  }

  private handleClick(target: Element): void {
    const toggle = target.closest('.toggle');
    if (toggle) toggleSwitch(toggle);
    const color = target.closest<HTMLElement>('[data-swatch]')?.dataset['swatch'];
    const input = target.closest('.cd-palette')?.querySelector('input');
    if (!color || !input) return;
    input.value = color;
    this.handleInput(input);
  }

  private handleInput(input: HTMLInputElement): void {
    updateStyleFieldPreview(input);
    // The text has the colour of the line until the user chooses another.
    const ofText = $<HTMLInputElement>('[name="textColor"]', this.root);
    if (input.name !== 'color' || !ofText || isHexColor(this.opened.textColor) || this.isEdited(ofText)) return;
    ofText.value = input.value;
    this.initialValues.set(ofText, ofText.value);
    updateStyleFieldPreview(ofText);
  }

  private isEdited(field: Field): boolean {
    return field.value !== this.initialValues.get(field);
  }

  /** Returns the edited values. If one is invalid, shows the browser's message at its field and returns null. */
  readEditedFields(): EditedFields | null {
    const edited = this.fields.filter((field) => this.isEdited(field));
    const wrong = edited.find((field) => !field.checkValidity());
    if (!wrong) return new Map(edited.map(({ name, value }) => [name, value]));
    this.openTabWith(wrong);
    wrong.reportValidity();
    return null;
  }

  /** Returns whether a switch in the sheet is on, or undefined if the sheet has no such switch. */
  isSwitchOn(name: string): boolean | undefined {
    return $(`[data-cd-${name}]`, this.root)?.classList.contains('on');
  }

  showError(): void {
    const line = $('.cd-error', this.root);
    if (!line) return;
    line.hidden = false;
    line.textContent = T('Проверьте координаты и диапазон таймфреймов');
    line.scrollIntoView({ block: 'nearest' });
  }
}

/**
 * Opens the settings of a drawing. If settings are already open for this chart, returns that sheet, even if it is for
 * another drawing. Returns null if the drawing doesn't exist.
 */
export function openDrawingSettings(editor: DrawingEditor, id: string): Sheet | null {
  const open = openSheets.get(editor);
  if (open && !open.closed) return open;
  const opened = editor.find(id);
  if (!opened) return null;
  const hadAlert = canDrawingHaveAlert(opened.type) ? getEnabledDrawingAlert(editor, id) !== null : null;

  const submit = (): void => {
    const edited = form.readEditedFields();
    if (!edited) return;
    const drawing = editor.find(id);
    if (!drawing) return handle.close();
    const showText = form.isSwitchOn('show-text');
    const patch = { ...createPatch(drawing, edited), ...(showText !== (opened.showText !== false) && { showText }) };
    if (!applyDrawingPatchIfValid(editor, id, patch)) return form.showError();
    // The alert may have fired while the sheet was open, so it changes only if the user has moved the switch.
    const wantsAlert = form.isSwitchOn('alert') ?? null;
    if (wantsAlert !== hadAlert && wantsAlert !== (getEnabledDrawingAlert(editor, id) !== null))
      toggleDrawingAlert(editor, id);
    handle.close();
  };
  const handle = openSheet({
    title: T(DRAWING_TOOLS[opened.type].name),
    cls: 'cd-sheet',
    body: renderDrawingSettings(opened, editor.locked(opened), hadAlert),
    buttons: [
      { text: T('Отмена'), onClick: (self) => self.close() },
      { text: T('ОК'), cls: 'primary', onClick: submit },
    ],
  });
  const form = new DrawingSettingsForm(handle.body, opened);
  openSheets.set(editor, handle);
  return handle;
}

/** Keyboard shortcuts for drawings, on the chart that was used last. */
import { deepCopy } from '../../../foundation/helpers';
import { T } from '../../../foundation/i18n';
import { isPopoverOpen } from '../../../foundation/ui/menus/popover';
import { getOpenSheets } from '../../../foundation/ui/sheets/stack';
import { toast } from '../../../foundation/ui/toasts';
import type { DrawingEditor } from '../edits/drawing-editor';
import { duplicateDrawing, pasteDrawing, removeDrawing, undoOrRedoOrShowHint } from '../edits/edit-drawings';
import type { Drawing, ToolId } from '../tools/drawing';

/** The tools that are selected with Alt and a letter. */
export const TOOL_SHORTCUTS: Readonly<Record<string, ToolId>> = {
  KeyH: 'hline',
  KeyV: 'vline',
  KeyT: 'trend',
  KeyF: 'fib',
  KeyR: 'rect',
  KeyJ: 'hray',
};

const TEXT_INPUTS = 'input:not([type="range"], [type="color"]), textarea, select';

/** The copied drawing. All charts of the page share it, so that a drawing can be copied to another instrument. */
export const drawingClipboard: { drawing: Drawing | null } = { drawing: null };

type Key = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey'>;

/**
 * Returns the code of a key, such as "KeyZ". A key that types a Latin letter has the code of that letter. Any other key
 * has the code of its position, so that shortcuts also work on other keyboard layouts.
 */
function getKeyCode({ key, code }: Key): string {
  return /^[a-z]$/i.test(key) ? `Key${key.toUpperCase()}` : code;
}

function copyDrawing(drawing: Drawing): void {
  drawingClipboard.drawing = deepCopy(drawing);
  toast(T('Рисунок скопирован'));
}

/**
 * Pastes the copied drawing. The pasted copy becomes the next one to paste, so that each further copy is shifted from
 * the one before.
 */
function pasteFromClipboard(editor: DrawingEditor): void {
  const pasted = pasteDrawing(editor, drawingClipboard.drawing);
  if (pasted) drawingClipboard.drawing = deepCopy(pasted);
}

/**
 * Returns the action of a key other than Escape. Returns null if the key does nothing now, such as "Delete" while no
 * drawing is selected.
 */
function getKeyAction(editor: DrawingEditor, event: Key): (() => void) | null {
  const selected = editor.selected();
  const ctrl = event.ctrlKey || event.metaKey;
  const letter = getKeyCode(event);
  if (event.key === 'Delete' || event.key === 'Backspace')
    return selected && (() => removeDrawing(editor, selected.id));
  if (event.altKey) {
    const tool = TOOL_SHORTCUTS[letter];
    return tool && !ctrl && !event.shiftKey ? () => editor.setTool(tool) : null;
  }
  if (!ctrl) return null;
  if (letter === 'KeyY' || (letter === 'KeyZ' && event.shiftKey)) return () => undoOrRedoOrShowHint(editor, 'redo');
  if (letter === 'KeyZ') return () => undoOrRedoOrShowHint(editor, 'undo');
  if (event.shiftKey) return null;
  if (letter === 'KeyC' && selected && !String(getSelection() ?? '')) return () => copyDrawing(selected);
  if (letter === 'KeyV' && drawingClipboard.drawing) return () => pasteFromClipboard(editor);
  return letter === 'KeyD' && selected ? () => duplicateDrawing(editor, selected.id) : null;
}

/** Whether the key belongs to a text field, an open menu or a sheet above the chart. */
function isKeyForOtherElement(editor: DrawingEditor, { target }: KeyboardEvent): boolean {
  if (target instanceof HTMLElement && (target.isContentEditable || target.matches(TEXT_INPUTS))) return true;
  return (isPopoverOpen() && !editor.pop) || getOpenSheets().some((sheet) => sheet.el.classList.contains('over-chart'));
}

/** Runs the shortcut of a key and returns whether there was one. */
export function handleDrawingKey(editor: DrawingEditor, event: KeyboardEvent): boolean {
  if (isKeyForOtherElement(editor, event)) return false;
  const action = getKeyAction(editor, event);
  action?.();
  const used = action !== null || (event.key === 'Escape' && editor.cancel());
  if (used) event.preventDefault();
  return used;
}

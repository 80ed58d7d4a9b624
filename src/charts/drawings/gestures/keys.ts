/** The keyboard of the chart that was used last. */
import { deepCopy } from '../../../foundation/helpers';
import { T } from '../../../foundation/i18n';
import { isPopoverOpen } from '../../../foundation/ui/menus/popover';
import { getOpenSheets } from '../../../foundation/ui/sheets/stack';
import { toast } from '../../../foundation/ui/toasts';
import type { DrawingBoard } from '../edits/drawing-board';
import { duplicate, paste, remove, undoOrRedoWithHint } from '../edits/edits';
import type { Drawing, ToolId } from '../tools/drawing';

/** With Alt. */
export const HOTTOOLS: Readonly<Record<string, ToolId>> = {
  KeyH: 'hline',
  KeyV: 'vline',
  KeyT: 'trend',
  KeyF: 'fib',
  KeyR: 'rect',
  KeyJ: 'hray',
};

const TYPED_INTO = 'input:not([type="range"], [type="color"]), textarea, select';

/** One for the page: a drawing can be carried to another instrument. */
export const drawingClipboard: { drawing: Drawing | null } = { drawing: null };

type Key = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey'>;

/** A Latin letter is what it says, wherever its key lies; in other scripts a key is what its place says. */
function letterOf({ key, code }: Key): string {
  return /^[a-z]$/i.test(key) ? `Key${key.toUpperCase()}` : code;
}

function copy(drawing: Drawing): void {
  drawingClipboard.drawing = deepCopy(drawing);
  toast(T('Рисунок скопирован'));
}

/** Each copy steps aside from the one before it. */
function pasteNext(board: DrawingBoard): void {
  const pasted = paste(board, drawingClipboard.drawing);
  if (pasted) drawingClipboard.drawing = deepCopy(pasted);
}

/** What a key would do now; null leaves it to the page. */
function actionOf(board: DrawingBoard, event: Key): (() => void) | null {
  const picked = board.selected();
  const ctrl = event.ctrlKey || event.metaKey;
  const letter = letterOf(event);
  if (event.key === 'Delete' || event.key === 'Backspace') return picked && (() => remove(board, picked.id));
  if (event.altKey) {
    const tool = HOTTOOLS[letter];
    return tool && !ctrl && !event.shiftKey ? () => board.setTool(tool) : null;
  }
  if (!ctrl) return null;
  if (letter === 'KeyY' || (letter === 'KeyZ' && event.shiftKey)) return () => undoOrRedoWithHint(board, 'redo');
  if (letter === 'KeyZ') return () => undoOrRedoWithHint(board, 'undo');
  if (event.shiftKey) return null;
  if (letter === 'KeyC' && picked && !String(getSelection() ?? '')) return () => copy(picked);
  if (letter === 'KeyV' && drawingClipboard.drawing) return () => pasteNext(board);
  return letter === 'KeyD' && picked ? () => duplicate(board, picked.id) : null;
}

/** A field, an open list or a sheet over the chart has the keys. The sheet that the chart was opened from has not. */
function elsewhere(board: DrawingBoard, { target }: KeyboardEvent): boolean {
  if (target instanceof HTMLElement && (target.isContentEditable || target.matches(TYPED_INTO))) return true;
  return (isPopoverOpen() && !board.pop) || getOpenSheets().some((sheet) => sheet.el.classList.contains('over-chart'));
}

/** True when the key was used. */
export function onKey(board: DrawingBoard, event: KeyboardEvent): boolean {
  if (elsewhere(board, event)) return false;
  const action = actionOf(board, event);
  action?.();
  const used = action !== null || (event.key === 'Escape' && board.cancel());
  if (used) event.preventDefault();
  return used;
}

/**
 * Undo and redo for the drawings of one chart. A step contains only the drawings that it changes, so that undoing it
 * doesn't remove drawings that another chart of the instrument has added since.
 */
import type { Drawing } from '../tools/drawing';
import { isValidDrawing, storeDrawings, getStoredDrawings } from './drawing-store';

const MAX_STEPS = 40;

interface DrawingChange {
  id: string;
  /** The new drawing, or null to remove the one with this id. Stored drawings are replaced and never modified. */
  drawing: Drawing | null;
  /**
   * The index at which the drawing is inserted if it isn't in the list. By default it is added on top of the others.
   */
  at?: number;
}

export type DrawingChanges = readonly DrawingChange[];

/** Applies and stores the changes. Returns the changes that undo them. */
function applyChanges(key: string, changes: DrawingChanges): DrawingChanges {
  const before = getStoredDrawings(key);
  const list = [...before];
  for (const { id, drawing, at: index = list.length } of changes) {
    const found = list.findIndex((entry) => isValidDrawing(entry) && entry.id === id);
    list.splice(found < 0 ? index : found, found < 0 ? 0 : 1, ...(drawing ? [drawing] : []));
  }
  storeDrawings(key, list);

  // The stored lists before and after the change are compared, because storing a full list also removes its oldest
  // drawing.
  const after = getStoredDrawings(key);
  const replaced = before.flatMap((drawing, index) =>
    isValidDrawing(drawing) && !after.includes(drawing) ? [{ id: drawing.id, drawing, at: index }] : [],
  );
  const added = changes.filter(({ id }) => !before.some((entry) => isValidDrawing(entry) && entry.id === id));
  return [...added.map(({ id }) => ({ id, drawing: null })), ...replaced];
}

export class DrawingUndoHistory {
  readonly undo: DrawingChanges[] = [];
  readonly redo: DrawingChanges[] = [];
  /** When a drawing was last changed, also by undo or redo, in milliseconds. 0 before the first change. */
  undoAt = 0;

  constructor(private readonly key: string) {}

  applyNew(changes: DrawingChanges): void {
    this.redo.length = 0;
    this.applyAndRecord(changes, this.undo);
  }

  /** Undoes or redoes one step. Returns false if there is none. */
  go(direction: 'undo' | 'redo'): boolean {
    const step = this[direction].pop();
    if (step) this.applyAndRecord(step, direction === 'undo' ? this.redo : this.undo);
    return step !== undefined;
  }

  private applyAndRecord(changes: DrawingChanges, inverseChanges: DrawingChanges[]): void {
    this.undoAt = Date.now();
    inverseChanges.push(applyChanges(this.key, changes));
    if (inverseChanges.length > MAX_STEPS) inverseChanges.shift();
  }
}

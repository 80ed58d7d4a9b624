/**
 * Undo and redo of one chart. A step holds only the drawings that it changes, by their ids: another chart of the
 * instrument may draw meanwhile, and keeps what it drew.
 */
import type { Drawing } from '../tools/drawing';
import { isValidDrawing, setDrawings, getStoredDrawings } from './store';

const MOST_STEPS = 40;

interface Change {
  id: string;
  /** What stands under the id afterwards; null removes. A stored drawing is never changed, only replaced. */
  drawing: Drawing | null;
  /** Where it enters the list when it isn't there; without a place, on top of all. */
  at?: number;
}

export type UndoStep = readonly Change[];

/** Stores the step, and answers the one that takes it back. */
function take(key: string, step: UndoStep): UndoStep {
  const before = getStoredDrawings(key);
  const list = [...before];
  for (const { id, drawing, at = list.length } of step) {
    const found = list.findIndex((entry) => isValidDrawing(entry) && entry.id === id);
    list.splice(found < 0 ? at : found, found < 0 ? 0 : 1, ...(drawing ? [drawing] : []));
  }
  setDrawings(key, list);

  // By what is stored now: a full list lets its oldest drawing go as well.
  const after = getStoredDrawings(key);
  const replaced = before.flatMap((drawing, at) =>
    isValidDrawing(drawing) && !after.includes(drawing) ? [{ id: drawing.id, drawing, at }] : [],
  );
  const added = step.filter(({ id }) => !before.some((entry) => isValidDrawing(entry) && entry.id === id));
  return [...added.map(({ id }) => ({ id, drawing: null })), ...replaced];
}

export class DrawingHistory {
  readonly undo: UndoStep[] = [];
  readonly redo: UndoStep[] = [];
  /** When the drawings were changed last. */
  undoAt = 0;

  constructor(private readonly key: string) {}

  change(step: UndoStep): void {
    this.redo.length = 0;
    this.play(step, this.undo);
  }

  /** False when there is nothing to go to. */
  go(way: 'undo' | 'redo'): boolean {
    const step = this[way].pop();
    if (step) this.play(step, way === 'undo' ? this.redo : this.undo);
    return step !== undefined;
  }

  private play(step: UndoStep, wayBack: UndoStep[]): void {
    this.undoAt = Date.now();
    wayBack.push(take(this.key, step));
    if (wayBack.length > MOST_STEPS) wayBack.shift();
  }
}

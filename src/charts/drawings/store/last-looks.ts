/** A new drawing looks as the last one of its tool was made to look. */
import { ownRecord, recordOf } from '../../model/settings';
import type { Look, Sketch, ToolId } from '../tools/drawing';
import { isColor, LOOK_FIELDS, styleOf } from '../tools/look';

export function lastLook(type: ToolId): Look {
  const kept = recordOf(type, recordOf('styles', recordOf('chartKit')));
  return Object.fromEntries(LOOK_FIELDS.flatMap((field) => (kept[field] == null ? [] : [[field, kept[field]]])));
}

/** What follows from the line's colour and width isn't kept unless it was chosen. */
export function keepLook(drawing: Sketch): void {
  const { color, w, dash, opacity, textColor, textSize } = styleOf(drawing);
  ownRecord('styles', ownRecord('chartKit'))[drawing.type] = {
    color,
    w,
    dash,
    ...(drawing.opacity != null && { opacity }),
    ...(isColor(drawing.textColor) && { textColor }),
    ...(drawing.textSize != null && { textSize }),
  };
}

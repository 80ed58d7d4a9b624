/** Returns the style that the user chose last for drawings of this tool, which new drawings get. */
import { ensureSettingsRecord, readSettingsRecord } from '../../model/chart-settings';
import type { StoredStyle, DrawingSketch, ToolId } from '../tools/drawing';
import { isHexColor, STYLE_FIELDS, getDrawingStyle } from '../tools/drawing-style';

export function getLastStyleOfTool(tool: ToolId): StoredStyle {
  const stored = readSettingsRecord(tool, readSettingsRecord('styles', readSettingsRecord('chartKit')));
  return Object.fromEntries(STYLE_FIELDS.flatMap((field) => (stored[field] == null ? [] : [[field, stored[field]]])));
}

/**
 * Stores the style for new drawings of this tool. Values that follow from the line's colour and width are stored only
 * if the user has chosen them.
 */
export function saveLastStyleOfTool(drawing: DrawingSketch): void {
  const { color, w, dash, opacity, textColor, textSize } = getDrawingStyle(drawing);
  ensureSettingsRecord('styles', ensureSettingsRecord('chartKit'))[drawing.type] = {
    color,
    w,
    dash,
    ...(drawing.opacity != null && { opacity }),
    ...(isHexColor(drawing.textColor) && { textColor }),
    ...(drawing.textSize != null && { textSize }),
  };
}

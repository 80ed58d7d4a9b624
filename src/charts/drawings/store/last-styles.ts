/** Stores the style that the user chose last for each drawing tool. New drawings get this style. */
import { ensureNestedSettings, readNestedSettings } from '../../model/chart-settings';
import type { StoredStyle, DrawingSketch, ToolId } from '../tools/drawing';
import { isHexColor, STYLE_FIELDS, getDrawingStyle } from '../tools/drawing-style';

export function getLastStyleOfTool(tool: ToolId): StoredStyle {
  const stored = readNestedSettings(tool, readNestedSettings('styles', readNestedSettings('chartKit')));
  return Object.fromEntries(STYLE_FIELDS.flatMap((field) => (stored[field] == null ? [] : [[field, stored[field]]])));
}

/**
 * Stores the style for new drawings of this tool. The text's colour and size are stored only if the user has chosen
 * them, because they otherwise follow from the line's colour and width.
 */
export function setLastStyleOfTool(drawing: DrawingSketch): void {
  const { color, w, dash, opacity, textColor, textSize } = getDrawingStyle(drawing);
  ensureNestedSettings('styles', ensureNestedSettings('chartKit'))[drawing.type] = {
    color,
    w,
    dash,
    ...(drawing.opacity != null && { opacity }),
    ...(isHexColor(drawing.textColor) && { textColor }),
    ...(drawing.textSize != null && { textSize }),
  };
}

/**
 * The members of the module `chartkit` that concern drawings but not a particular chart: the tools with their icons and
 * colours, and access to the stored drawings.
 */
import { TOOL_SHORTCUTS } from './gestures/keyboard-shortcuts';
import { DRAWING_ICONS, renderToolIcon } from './sheets/drawing-icons';
import { listDrawings, findDrawing, storeDrawings } from './store/drawing-store';
import { TOOL_GROUPS } from './toolbar/tool-groups';
import { DRAWING_COLORS } from './tools/drawing-style';
import { DRAWING_TOOLS, getDrawingLinePricesAt, TOOL_IDS } from './tools/drawing-tools';

export const chartkitDrawingMembers = {
  DEF: DRAWING_TOOLS,
  TOOLS: [...TOOL_IDS.map((id) => [id, DRAWING_TOOLS[id].name] as const), ['erase', 'Ластик'] as const],
  /** The tools whose drawings can have an alert, those with a single point first. */
  ALERTABLE: TOOL_IDS.filter((id) => DRAWING_TOOLS[id].getAlertTimeRange).toSorted(
    (a, b) => Number(DRAWING_TOOLS[a].pts !== 1) - Number(DRAWING_TOOLS[b].pts !== 1),
  ),
  GROUPS: TOOL_GROUPS,
  HOTTOOLS: TOOL_SHORTCUTS,
  COLORS: DRAWING_COLORS,
  ICONS: DRAWING_ICONS,
  icon: renderToolIcon,
  drawings: listDrawings,
  setDrawings: storeDrawings,
  findDrawing,
  lineAt: getDrawingLinePricesAt,
};

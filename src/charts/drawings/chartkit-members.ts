/**
 * The members of the module `chartkit` that concern drawings but not a particular chart: the tools with their icons and
 * colours, and access to the stored drawings.
 */
import { HOTTOOLS } from './gestures/keyboard-shortcuts';
import { ICONS, renderToolIcon } from './sheets/drawing-icons';
import { drawings, findDrawing, setDrawings } from './store/drawing-store';
import { GROUPS } from './toolbar/tool-groups';
import { COLORS } from './tools/drawing-style';
import { DEF, lineAt, TOOL_IDS } from './tools/drawing-tools';

export const chartkitDrawingMembers = {
  DEF,
  TOOLS: [...TOOL_IDS.map((id) => [id, DEF[id].name] as const), ['erase', 'Ластик'] as const],
  /** The tools whose drawings can have an alert, those with a single point first. */
  ALERTABLE: TOOL_IDS.filter((id) => DEF[id].getAlertTimeRange).toSorted(
    (a, b) => Number(DEF[a].pts !== 1) - Number(DEF[b].pts !== 1),
  ),
  GROUPS,
  HOTTOOLS,
  COLORS,
  ICONS,
  icon: renderToolIcon,
  drawings,
  setDrawings,
  findDrawing,
  lineAt,
};

/** What the module `chartkit` offers for drawings, apart from the drawing layer of each chart. */
import { HOTTOOLS } from './gestures/keys';
import { ICONS, renderToolIcon } from './sheets/icons';
import { drawings, findDrawing, setDrawings } from './store/store';
import { GROUPS } from './toolbar/groups';
import { COLORS } from './tools/style';
import { DEF, lineAt, TOOL_IDS } from './tools/tools';

export const drawingMembers = {
  DEF,
  TOOLS: [...TOOL_IDS.map((id) => [id, DEF[id].name] as const), ['erase', 'Ластик'] as const],
  /** The tools whose drawings can have an alert, those with a single point first. */
  ALERTABLE: TOOL_IDS.filter((id) => DEF[id].lasts).toSorted(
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

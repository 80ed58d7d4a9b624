/**
 * The groups of drawing tools in the vertical toolbar of chart tabs on a computer. Each group's button shows the tool
 * that was last used from this group.
 */
import { ensureNestedSettings, readNestedSettings } from '../../model/chart-settings';
import type { ToolId } from '../tools/drawing';

export interface ToolGroup {
  id: string;
  tools: readonly [ToolId, ...ToolId[]];
}

export const TOOL_GROUPS: readonly ToolGroup[] = [
  { id: 'lines', tools: ['trend', 'ray', 'xline', 'arrow', 'hline', 'hray', 'vline'] },
  { id: 'channel', tools: ['channel'] },
  { id: 'shapes', tools: ['rect', 'ellipse', 'brush'] },
  { id: 'fib', tools: ['fib'] },
  { id: 'measure', tools: ['measure'] },
  { id: 'text', tools: ['text'] },
];

export function getLastUsedTool({ id, tools }: ToolGroup): ToolId {
  const last = readNestedSettings('g', readNestedSettings('chartKit'))[id];
  return tools.find((tool) => tool === last) ?? tools[0];
}

/** Remembers a tool as the last used one of its group. This choice is stored when the diary is next saved. */
export function rememberLastUsedTool(tool: string | null): void {
  const group = TOOL_GROUPS.find(({ tools }) => tools.some((own) => own === tool));
  if (group && getLastUsedTool(group) !== tool)
    ensureNestedSettings('g', ensureNestedSettings('chartKit'))[group.id] = tool;
}

/** On a computer the tools stand in groups, each behind the one that was taken from it last. */
import { ownRecord, recordOf } from '../../model/settings';
import type { ToolId } from '../tools/drawing';

export interface Group {
  id: string;
  tools: readonly [ToolId, ...ToolId[]];
}

export const GROUPS: readonly Group[] = [
  { id: 'lines', tools: ['trend', 'ray', 'xline', 'arrow', 'hline', 'hray', 'vline'] },
  { id: 'channel', tools: ['channel'] },
  { id: 'shapes', tools: ['rect', 'ellipse', 'brush'] },
  { id: 'fib', tools: ['fib'] },
  { id: 'measure', tools: ['measure'] },
  { id: 'text', tools: ['text'] },
];

export function frontOf({ id, tools }: Group): ToolId {
  const last = recordOf('g', recordOf('chartKit'))[id];
  return tools.find((tool) => tool === last) ?? tools[0];
}

/** It is written with the diary's next save. */
export function bringToFront(tool: string | null): void {
  const group = GROUPS.find(({ tools }) => tools.some((own) => own === tool));
  if (group && frontOf(group) !== tool) ownRecord('g', ownRecord('chartKit'))[group.id] = tool;
}

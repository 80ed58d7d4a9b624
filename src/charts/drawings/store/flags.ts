/** How the tools behave: one record in the diary's settings, shared by every chart. */
import { save } from '../../../app/save';
import { engine } from '../../../diary/engine';
import { isRecord } from '../../../foundation/helpers';

export type Flag = 'magnet' | 'keep' | 'lock' | 'hide' | 'hideStudies';

type Part = 'styles' | 'g';

function stored(): Record<string, unknown> {
  const flags = engine.get()?.settings['chartKit'];
  return isRecord(flags) ? flags : {};
}

/** Without an open diary it is lost. */
function write(name: Flag | Part, value: unknown): void {
  const settings = engine.get()?.settings;
  if (settings) settings['chartKit'] = { ...stored(), [name]: value };
}

export function flag(name: Flag): boolean {
  return Boolean(stored()[name]);
}

export function setFlag(name: Flag, value: unknown): void {
  write(name, Boolean(value));
  save();
}

/** The look last given to a tool (`styles`), or the tool last taken from a group (`g`). */
export function remembered(part: Part, id: string): unknown {
  const all = stored()[part];
  return isRecord(all) ? all[id] : undefined;
}

/** It is written with the diary's next save. */
export function remember(part: Part, id: string, value: unknown): void {
  const all = stored()[part];
  write(part, { ...(isRecord(all) && all), [id]: value });
}

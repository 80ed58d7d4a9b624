/** What the editor of a category does when somebody types how much it holds. */
import { engine } from '../../src/diary/engine';
import { composition } from '../../src/forms/holdings/compose';
import { standingNow, writeChange } from '../../src/forms/holdings/write';
import type { Sheet } from '../../src/foundation/ui/sheets/sheets';

/** Answers the id of what was entered, or nothing where the category has as many. */
export function compose(name: string, asset: string, units: number): string | undefined {
  const change = composition(standingNow(), engine.ensureCategory(name), new Map([[asset, units]]));
  if ('short' in change) throw new Error(`${name} has no money for ${units} ${asset}`);
  const sheet = { close() {} } as Sheet;
  writeChange(change, sheet, '');
  return change.ops.length > 0 ? engine.get()?.ops.at(-1)?.id : undefined;
}

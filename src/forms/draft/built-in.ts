import { engine } from '../../diary/engine';

/** A stablecoin that can be picked before the portfolio holds it; saving makes it a real asset. */
const MARK = '__b:';

export function isBuiltin(value: string | null | undefined): value is string {
  return value?.startsWith(MARK) ?? false;
}

export function missingBuiltins(): string[] {
  return engine.missingBuiltins().map(({ id }) => MARK + id);
}

export function getBuiltinTicker(value: string): string {
  return value.slice(MARK.length);
}

/** The id under which the diary knows what was picked. */
export function ensureBuiltinAsset(value: string): string {
  return isBuiltin(value) ? (engine.ensureBuiltin(getBuiltinTicker(value))?.id ?? value) : value;
}

import { engine } from '../../diary/engine';

/**
 * Built-in stablecoins can be selected before the portfolio has them. In a list they have this prefix; saving the
 * operation adds the asset.
 */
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

/** Returns the asset's id in the diary. If a built-in stablecoin was selected, its asset is added first. */
export function ensureBuiltinAsset(value: string): string {
  return isBuiltin(value) ? (engine.ensureBuiltin(getBuiltinTicker(value))?.id ?? value) : value;
}

import { engine } from '../../diary/engine';

/**
 * Built-in stablecoins can be selected before the portfolio has them. In a list they have this prefix; saving the
 * operation adds the asset.
 */
const MARK = '__b:';

export function isBuiltin(option: string | null | undefined): option is string {
  return option?.startsWith(MARK) ?? false;
}

export function missingBuiltins(): string[] {
  return engine.missingBuiltins().map(({ id }) => MARK + id);
}

export function getBuiltinTicker(option: string): string {
  return option.slice(MARK.length);
}

/** Returns the asset's id in the diary. If a built-in stablecoin was selected, its asset is added first. */
export function ensureBuiltinAsset(option: string): string {
  return isBuiltin(option) ? (engine.ensureBuiltin(getBuiltinTicker(option))?.id ?? option) : option;
}

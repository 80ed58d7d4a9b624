import { engine } from '../../diary/engine';

/**
 * Built-in stablecoins can be selected before the portfolio has them. In a list they have this prefix; saving the
 * operation adds the asset.
 */
const OPTION_PREFIX = '__b:';

export function isBuiltinStablecoinOption(optionValue: string | null | undefined): optionValue is string {
  return optionValue?.startsWith(OPTION_PREFIX) ?? false;
}

export function listMissingStablecoinOptions(): string[] {
  return engine.missingBuiltins().map(({ id }) => OPTION_PREFIX + id);
}

export function getBuiltinStablecoinTicker(optionValue: string): string {
  return optionValue.slice(OPTION_PREFIX.length);
}

/** Returns the asset's id in the diary. If a built-in stablecoin was selected, its asset is added first. */
export function getOrCreateAssetId(optionValue: string): string {
  return isBuiltinStablecoinOption(optionValue)
    ? (engine.ensureBuiltin(getBuiltinStablecoinTicker(optionValue))?.id ?? optionValue)
    : optionValue;
}

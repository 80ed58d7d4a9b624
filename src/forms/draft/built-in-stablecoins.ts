import { engine } from '../../diary/engine';

/**
 * In select lists, the value of a built-in stablecoin begins with this prefix while the portfolio doesn't have the coin
 * yet. Saving the operation adds the coin to the assets.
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

/**
 * Returns the id of the asset that is selected in a list. If it is a built-in stablecoin that the diary doesn't have
 * yet, the coin is added first.
 */
export function getOrCreateAssetId(optionValue: string): string {
  return isBuiltinStablecoinOption(optionValue)
    ? (engine.ensureBuiltin(getBuiltinStablecoinTicker(optionValue))?.id ?? optionValue)
    : optionValue;
}

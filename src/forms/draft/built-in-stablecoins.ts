import { engine } from '../../diary/engine';

/**
 * Built-in stablecoins can be selected before the portfolio has them. In a list they have this prefix; saving the
 * operation adds the asset.
 */
const OPTION_PREFIX = '__b:';

export function isBuiltinStablecoinOption(option: string | null | undefined): option is string {
  return option?.startsWith(OPTION_PREFIX) ?? false;
}

export function listMissingStablecoinOptions(): string[] {
  return engine.missingBuiltins().map(({ id }) => OPTION_PREFIX + id);
}

export function getBuiltinStablecoinTicker(option: string): string {
  return option.slice(OPTION_PREFIX.length);
}

/** Returns the asset's id in the diary. If a built-in stablecoin was selected, its asset is added first. */
export function getOrCreateAssetId(option: string): string {
  return isBuiltinStablecoinOption(option)
    ? (engine.ensureBuiltin(getBuiltinStablecoinTicker(option))?.id ?? option)
    : option;
}

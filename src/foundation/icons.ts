/**
 * Exports `icon`, which renders an icon, and `renderAssetIcon`, which renders the round badge of an asset. Both are
 * also available through the global object `QZ`.
 */
import { renderAssetIcon } from './pictures/coin';
import { icon } from './pictures/icon';
import { QZ } from './qz';

export { renderAssetIcon, icon };

QZ.icon = icon;
QZ.coin = renderAssetIcon;

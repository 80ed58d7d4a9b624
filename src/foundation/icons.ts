/**
 * Exports `icon`, which renders an icon, and `coin`, which renders the round badge of an asset. Both are also available
 * through the global object `QZ`.
 */
import { coin } from './pictures/coin';
import { icon } from './pictures/icon';
import { QZ } from './qz';

export { coin, icon };

QZ.icon = icon;
QZ.coin = coin;

import { coin } from './pictures/coin';
import { icon } from './pictures/icon';
import { QZ } from './qz';

export { coin, icon };

QZ.icon = icon;
QZ.coin = coin;

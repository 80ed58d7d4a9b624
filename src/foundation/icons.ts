import { coin } from './coin';
import { icon } from './icon';
import { QZ } from './qz';

export { coin, icon };

QZ.icon = icon;
QZ.coin = coin;

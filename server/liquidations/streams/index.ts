import { binance } from './binance';
import { bitget } from './bitget';
import { bybit } from './bybit';
import { gate } from './gate';
import { htx } from './htx';
import { okx } from './okx';

/** The exchanges that publish their liquidations. */
export const LIQUIDATION_STREAMS = [binance, bybit, okx, bitget, htx, gate];

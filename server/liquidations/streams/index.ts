/*
 * Lists the streams of all six exchanges; the recorder creates one listener for each entry.
 */
import { binanceStream } from './binance';
import { bitgetStream } from './bitget';
import { bybitStream } from './bybit';
import { gateStream } from './gate';
import { htxStream } from './htx';
import { okxStream } from './okx';

export const LIQUIDATION_STREAMS = [binanceStream, bybitStream, okxStream, bitgetStream, htxStream, gateStream];

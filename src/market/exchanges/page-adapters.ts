/** The exchanges as the page asks them: every request chooses its way in `net`. */
import { net } from '../../foundation/net';
import { createExchangeAdapters } from './adapters';
import type { FetchJson } from './adapters/adapter';

const ask: FetchJson = (url, timeoutMs, options) => net.json(url, timeoutMs, options);

export const adapters = createExchangeAdapters(ask);

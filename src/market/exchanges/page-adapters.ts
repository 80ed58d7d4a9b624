/** The exchanges as the page asks them: every request chooses its way in `net`. */
import { net } from '../../foundation/net';
import { makeAdapters } from './adapters';
import type { Ask } from './adapters/adapter';

const ask: Ask = (url, timeoutMs, options) => net.json(url, timeoutMs, options);

export const adapters = makeAdapters(ask);

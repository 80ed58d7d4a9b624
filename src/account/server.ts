/** The client of the app's own server. */
import { QZ } from '../foundation/qz';
import { base, baseFailed, baseOk, resetHealth, tryBases } from './addresses';
import { features, featuresNow, hasAvg } from './features';
import { marketPaths } from './market-paths';
import { request } from './requests';
import type { ServerClient } from './types';

export const server: ServerClient = {
  enabled: () => base() !== null,
  base,
  tryBases,
  baseOk,
  baseFailed,
  resetHealth,
  request,
  features,
  featuresNow,
  hasAvg,
  ...marketPaths,
  /** No sign-in waits for a link. */
  oauthLink: () => false,
};

QZ.server = server;

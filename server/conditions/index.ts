/**
 * The HTTP routes for what the server's owner has configured: available features, announcements, maintenance and the
 * latest app versions.
 */
import { createHash } from 'node:crypto';
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import type { FastifyRequest, onRequestAsyncHookHandler } from 'fastify';
import { Type } from 'typebox';
import type { RequestAuthenticator } from '../accounts/auth-service';
import { type OwnerSettings, createServerOwnerSettingsReader } from './owner-settings-file';
import { createQueryValidationOptions } from '../requests/kit/query';
import { HttpError } from '../requests/kit/http-error';

const SEASONS = ['winter', 'spring', 'summer', 'autumn'];

/** Paths that also work during maintenance. Signing in is possible, so that admins can use the server. */
const OPEN_PATHS = [
  ['health', 'config', 'service', 'app/latest', 'support/telegram'],
  ['auth/prelogin', 'auth/login', 'auth/signout', 'auth/oauth/begin', 'auth/oauth/return', 'auth/oauth/finish'],
].flatMap((paths) => paths.map((path) => `/v1/${path}`));

/**
 * The default settings that make the library and the bot visible. Clients hide these two features unless the server
 * lists them, and show all other features.
 */
const DEFAULT_ITEMS = { 'feature:library': { show: { free: true } }, 'feature:bot': { show: { free: true } } };

function getSeason(date: Date): string {
  return SEASONS[Math.floor(((date.getMonth() + 1) % 12) / 3)] ?? 'autumn';
}

function createRevision(value: unknown): string {
  return createHash('sha256').update(JSON.stringify(value)).digest('base64url').slice(0, 16);
}

function getMaintenance({ maintenance }: OwnerSettings) {
  return maintenance?.on ? { on: true, text: maintenance.text ?? '', until: maintenance.until } : null;
}

/**
 * Creates the responses of `/config` and `/service` from the same settings. The field `cond` of `/service` is the
 * revision of `/config`.
 */
function createResponses(conditions: OwnerSettings, now: number, isAdmin: boolean) {
  const maintenance = getMaintenance(conditions);
  const items = { ...DEFAULT_ITEMS, ...conditions.items };
  const ownerSettings = {
    items,
    events: conditions.events ?? [],
    season: conditions.season ?? getSeason(new Date(now)),
  };
  const cond = createRevision(ownerSettings);
  const notices = (conditions.notices ?? []).filter((notice) => !notice.to || notice.to > now);
  const next = notices.map((notice) => notice.from ?? 0).filter((from) => from > now);
  const state = {
    maintenance: maintenance && isAdmin ? { ...maintenance, bypass: true } : maintenance,
    notices,
    ...(next.length > 0 && { nextAt: Math.min(...next) }),
    cond,
  };
  const service = { rev: createRevision(state), ...state };
  return { config: { rev: cond, at: now, ...ownerSettings, service }, service };
}

export function createFeatureAndMaintenanceApi(
  dataDir: string,
  auth: RequestAuthenticator,
): { guard: onRequestAsyncHookHandler; routes: FastifyPluginAsyncTypebox } {
  const readOwnerSettings = createServerOwnerSettingsReader(dataDir);
  const isFromAdmin = (request: FastifyRequest) => auth.isAdmin(auth.findSignedIn(request)?.account);
  return {
    /** During maintenance, refuses all requests except those of admins and those to `OPEN_PATHS`. */
    guard: async (request) => {
      const maintenance = getMaintenance(readOwnerSettings());
      if (!maintenance || OPEN_PATHS.includes(request.routeOptions.url ?? '') || isFromAdmin(request)) return;
      const { text, until } = maintenance;
      throw new HttpError(503, 'maintenance', text, { text, until });
    },
    routes: async (api) => {
      // The settings file is read when the server starts, so that an error in the file is reported at once.
      api.addHook('onListen', async () => void readOwnerSettings());
      api.get(
        '/config',
        async (request) => createResponses(readOwnerSettings(), Date.now(), isFromAdmin(request)).config,
      );
      api.get('/service', createQueryValidationOptions({ rev: Type.Optional(Type.String()) }), async (request) => {
        const { service } = createResponses(readOwnerSettings(), Date.now(), isFromAdmin(request));
        return request.query.rev === service.rev ? { same: true } : service;
      });
      api.get(
        '/app/latest',
        createQueryValidationOptions({ platform: Type.Optional(Type.String()) }),
        async (request) => {
          const { platform = 'android' } = request.query;
          const build = (platform === 'android' || platform === 'windows') && readOwnerSettings().builds?.[platform];
          if (!build) throw new HttpError(404, 'not_found', 'No build is offered for this platform');
          return build;
        },
      );
    },
  };
}

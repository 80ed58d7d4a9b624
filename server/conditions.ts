/** The owner's conditions as the devices get them: what is shown, announcements, a maintenance, the newest builds. */
import { createHash } from 'node:crypto';
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import type { onRequestAsyncHookHandler } from 'fastify';
import { Type } from 'typebox';
import { type Conditions, conditionsFile } from './conditions-file';
import { asked } from './query';
import { Refusal } from './refusal';

const SEASONS = ['winter', 'spring', 'summer', 'autumn'];

/** What devices still get while the server is closed to users. */
const OPEN_PATHS = ['/v1/health', '/v1/config', '/v1/service', '/v1/app/latest'];

/** Clients hide these two unless they are listed, and show every other item. */
const SHOWN = { 'feature:library': { show: { free: true } }, 'feature:bot': { show: { free: true } } };

function seasonOf(date: Date): string {
  return SEASONS[Math.floor(((date.getMonth() + 1) % 12) / 3)] ?? 'autumn';
}

function revisionOf(value: unknown): string {
  return createHash('sha256').update(JSON.stringify(value)).digest('base64url').slice(0, 16);
}

function maintenanceOf({ maintenance }: Conditions) {
  return maintenance?.on ? { on: true, text: maintenance.text ?? '', until: maintenance.until } : null;
}

/** Both answers from one state: `cond` of the service state names the revision that `/config` carries. */
function answersOf(held: Conditions, at: number) {
  const items = { ...SHOWN, ...held.items };
  const owners = { items, events: held.events ?? [], season: held.season ?? seasonOf(new Date(at)) };
  const cond = revisionOf(owners);
  const notices = (held.notices ?? []).filter((notice) => !notice.to || notice.to > at);
  const next = notices.map((notice) => notice.from ?? 0).filter((from) => from > at);
  const state = {
    maintenance: maintenanceOf(held),
    notices,
    ...(next.length > 0 && { nextAt: Math.min(...next) }),
    cond,
  };
  const service = { rev: revisionOf(state), ...state };
  return { config: { rev: cond, at, ...owners, service }, service };
}

export function conditions(dataDir: string): { guard: onRequestAsyncHookHandler; routes: FastifyPluginAsyncTypebox } {
  const read = conditionsFile(dataDir);
  return {
    /** Closes every other path to users while a maintenance is on. */
    guard: async (request, reply) => {
      const maintenance = maintenanceOf(await read());
      if (!maintenance || OPEN_PATHS.includes(request.routeOptions.url ?? '')) return;
      const { text, until } = maintenance;
      await reply.code(503).send({ error: text, code: 'maintenance', text, until });
    },
    routes: async (api) => {
      api.get('/config', async () => answersOf(await read(), Date.now()).config);
      api.get('/service', asked({ rev: Type.Optional(Type.String()) }), async (request) => {
        const { service } = answersOf(await read(), Date.now());
        return request.query.rev === service.rev ? { same: true } : service;
      });
      api.get('/app/latest', asked({ platform: Type.Optional(Type.String()) }), async (request) => {
        const { platform = 'android' } = request.query;
        const build = (platform === 'android' || platform === 'windows') && (await read()).builds?.[platform];
        if (!build) throw new Refusal(404, 'not_found', 'No build is offered for this platform');
        return build;
      });
    },
  };
}

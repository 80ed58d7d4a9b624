import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import type { onRequestAsyncHookHandler } from 'fastify';
import { Type } from 'typebox';
import { asked } from './query';

/** What the server's owner may write into `conditions.json` of the data folder; every part may be missing. */
interface Conditions {
  items: Record<string, { show: { free: boolean } }>;
  events: { id: string; title: string; text?: string; from: number; to: number; banner: boolean; free: string[] }[];
  season: string;
  maintenance: { on: boolean; text: string; until?: number } | null;
  notices: { id: string; title?: string; text: string; kind?: string; mode?: string; from?: number; to?: number }[];
}

const SEASONS = ['winter', 'spring', 'summer', 'autumn'];
const REREAD_MS = 1000;

/** What devices still get while the server is closed to users. */
const OPEN_PATHS = ['/v1/health', '/v1/config', '/v1/service'];

function seasonOf(date: Date): string {
  return SEASONS[Math.floor(((date.getMonth() + 1) % 12) / 3)] ?? 'autumn';
}

function revisionOf(value: unknown): string {
  return createHash('sha256').update(JSON.stringify(value)).digest('base64url').slice(0, 16);
}

/** Reads the owner's file when it changed; one that can't be read leaves what held before. */
function conditionsFile(dataDir: string): () => Promise<Partial<Conditions>> {
  const file = join(dataDir, 'conditions.json');
  let held: Partial<Conditions> = {};
  let text = '';
  let readAt = 0;
  return async () => {
    if (Date.now() - readAt < REREAD_MS) return held;
    readAt = Date.now();
    try {
      const now = await readFile(file, 'utf8');
      if (now !== text) {
        text = now;
        held = JSON.parse(now) as Partial<Conditions>;
      }
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'ENOENT') held = {};
      else console.error(`${file} can't be read:`, error);
    }
    return held;
  };
}

/** Both answers from one state: `cond` of the service state names the revision that `/config` carries. */
function answersOf(held: Partial<Conditions>, at: number) {
  const owners = { items: held.items ?? {}, events: held.events ?? [], season: held.season ?? seasonOf(new Date(at)) };
  const cond = revisionOf(owners);
  const maintenance = held.maintenance?.on ? held.maintenance : null;
  const notices = (held.notices ?? []).filter((notice) => !notice.to || notice.to > at);
  const next = notices.map((notice) => notice.from ?? 0).filter((from) => from > at);
  const service = {
    rev: revisionOf([cond, maintenance, notices]),
    maintenance,
    notices,
    ...(next.length > 0 && { nextAt: Math.min(...next) }),
    cond,
  };
  return { config: { rev: cond, at, ...owners, service }, service };
}

export function conditions(dataDir: string): { guard: onRequestAsyncHookHandler; routes: FastifyPluginAsyncTypebox } {
  const read = conditionsFile(dataDir);
  return {
    /** Closes every other path to users while a maintenance is on. */
    guard: async (request, reply) => {
      const { maintenance } = await read();
      if (!maintenance?.on || OPEN_PATHS.includes(request.routeOptions.url ?? '')) return;
      const { text, until } = maintenance;
      await reply.code(503).send({ error: text, code: 'maintenance', text, until });
    },
    routes: async (api) => {
      api.get('/config', async () => answersOf(await read(), Date.now()).config);
      api.get('/service', asked({ rev: Type.Optional(Type.String()) }), async (request) => {
        const { service } = answersOf(await read(), Date.now());
        return request.query.rev === service.rev ? { same: true } : service;
      });
    },
  };
}

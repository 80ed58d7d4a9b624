/** Sends pictures and videos to the page. No session is needed, because HTML elements can't send one. */
import type { FastifyPluginAsync, FastifyReply } from 'fastify';
import { HOUR } from '../../src/foundation/time/durations';
import { runEvery } from '../periodic-jobs';
import { createOnDemandStream } from '../requests/kit/part-stream';
import { createNotFoundError, HttpError } from '../requests/kit/http-error';
import type { MediaStore, StoredFile } from './media-store';

const MAX_UPLOAD_MS = 6 * HOUR;

const FILE_HEADERS = {
  'Accept-Ranges': 'bytes',
  // Only browsers may cache the files, because a shared cache would still return files that were hidden meanwhile.
  'Cache-Control': 'private, max-age=86400',
  'Content-Security-Policy': "default-src 'none'; media-src 'self'; sandbox",
};

/**
 * Parses a Range header into a start and an exclusive end. Returns null if the header is missing or invalid; the whole
 * file is then sent.
 */
function parseRange(header: string | undefined, size: number): [number, number] | null {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? [];
  if (!first) return last ? [Math.max(0, size - Number(last)), size] : null;
  return [Number(first), last ? Math.min(size, Number(last) + 1) : size];
}

export function sendMediaFile(files: MediaStore, file: StoredFile | undefined, reply: FastifyReply): FastifyReply {
  if (!file?.type) throw createNotFoundError();
  const range = parseRange(reply.request.headers.range, file.size);
  const [from, to] = range ?? [0, file.size];
  if (from >= to) {
    reply.header('Content-Range', `bytes */${file.size}`);
    throw new HttpError(416, 'bad_range', 'The file has no such bytes');
  }
  if (range) reply.code(206).header('Content-Range', `bytes ${from}-${to - 1}/${file.size}`);
  reply.headers({ ...FILE_HEADERS, 'Content-Type': file.type, 'Content-Length': to - from });
  let position = from;
  const readNextPart = (): Buffer | null => {
    const part = position < to ? files.readPart(file.id, position, to) : null;
    position += part?.length ?? 0;
    return part;
  };
  return reply.send(createOnDemandStream(readNextPart));
}

export function mediaDownloadRoutes(files: MediaStore): FastifyPluginAsync {
  const deleteUnfinished = () => files.deleteUnfinished(Date.now() - MAX_UPLOAD_MS);
  return async (api) => {
    api.get<{ Params: { id: string } }>('/media/:id', async ({ params }, reply) =>
      sendMediaFile(files, files.findVisible(params.id), reply),
    );
    api.addHook('onReady', deleteUnfinished);
    runEvery(api, HOUR, deleteUnfinished);
  };
}

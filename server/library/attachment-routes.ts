/** Paths to upload an article's pictures and videos. Videos are uploaded in parts. */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { Type } from 'typebox';
import { MAX_VIDEO_BYTES } from '../../src/community/rules/limits';
import { OptionalOrNull, withBodySchema } from '../requests/kit/body';
import type { StoredFile } from '../media/media-store';
import { parseJpeg, PictureField } from '../media/jpeg';
import { notFoundError, HttpError } from '../requests/kit/http-error';
import { fingerprintOf } from '../requests/kit/fingerprint';
import { requireArticle, toLibraryAttachment, type LibraryServices } from './services';

const MIB = 1024 * 1024;
const CHUNK = 3 * MIB;

const PICTURE = { ...withBodySchema({ image: PictureField }), bodyLimit: 2 * MIB };
const VIDEO = withBodySchema({
  size: Type.Integer({ minimum: 1 }),
  print: OptionalOrNull(Type.String({ maxLength: 64 })),
});
const PART = { ...withBodySchema({ at: Type.Integer({ minimum: 0 }), data: Type.String() }), bodyLimit: 5 * MIB };

/**
 * Returns the type of a video by its first bytes. MOV files are sent as MP4, because some browsers only play them with
 * that type.
 */
function videoType(head: Buffer): string | null {
  if (head.length > 12 && head.toString('latin1', 4, 8) === 'ftyp') return 'video/mp4';
  return head.length > 4 && head.readUInt32BE() === 0x1a45dfa3 ? 'video/webm' : null;
}

/** The error contains the position at which the upload has to continue. */
const badOffset = (got: number) => new HttpError(409, 'bad_offset', 'The upload stands elsewhere', { got });

export function attachmentRoutes(services: LibraryServices): FastifyPluginAsyncTypebox {
  const { files } = services;

  function requireUpload(request: { params: unknown }): StoredFile {
    const { id, upload } = request.params as { id: string; upload: string };
    const file = files.byId(upload);
    if (file?.article !== id) throw notFoundError();
    return file;
  }

  return async (api) => {
    api.post('/library/:id/media', PICTURE, async (request) => {
      const owner = { article: requireArticle(services, request).id };
      const { data } = request.body.image;
      const fingerprint = fingerprintOf(data);
      const existing = files.of(owner).find((file) => file.print === fingerprint);
      return toLibraryAttachment(existing ?? files.addPicture(owner, parseJpeg(data), fingerprint));
    });

    api.post('/library/:id/video', VIDEO, async (request) => {
      const { id } = requireArticle(services, request);
      const { size, print: fingerprint = null } = request.body;
      if (size > MAX_VIDEO_BYTES) throw new HttpError(413, 'too_large', 'A video has at most 100 MB');
      const unfinishedUpload = fingerprint ? files.findUnfinishedUpload({ article: id }, size, fingerprint) : undefined;
      const upload = unfinishedUpload ?? files.beginUpload({ article: id }, { size, print: fingerprint });
      return { upload, chunk: CHUNK, got: files.held(upload) };
    });

    api.post('/library/:id/video/:upload', PART, async (request) => {
      const { id, size } = requireUpload(request);
      const got = files.held(id);
      const bytes = Buffer.from(request.body.data, 'base64');
      if (request.body.at !== got) throw badOffset(got);
      if (got + bytes.length > size) throw new HttpError(413, 'too_large', 'The video is longer than was said');
      files.append(id, bytes);
      return { got: got + bytes.length };
    });

    api.post('/library/:id/video/:upload/done', async (request) => {
      const file = requireUpload(request);
      if (file.type) return toLibraryAttachment(file);
      const got = files.held(file.id);
      if (got < file.size) throw badOffset(got);
      const type = videoType(Buffer.concat([...files.read(file.id, 0, 16)]));
      if (type) return toLibraryAttachment(files.finish(file.id, type));
      files.remove(file.id);
      throw new HttpError(400, 'bad_video', 'A video is an MP4, MOV or WebM file');
    });
  };
}

/** The HTTP routes to upload an article's pictures and videos. Videos are uploaded in parts. */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { Type } from 'typebox';
import { MAX_VIDEO_BYTES } from '../../src/community/rules/limits';
import { OptionalOrNull, createBodyValidationOptions } from '../requests/kit/body';
import type { StoredFile } from '../media/media-store';
import { parseJpeg, PictureField } from '../media/jpeg';
import { createNotFoundError, HttpError } from '../requests/kit/http-error';
import { createFingerprint } from '../requests/kit/fingerprint';
import { requireArticle, toLibraryAttachment, type LibraryServices } from './services';

const MIB = 1024 * 1024;
const VIDEO_PART_BYTES = 3 * MIB;

const PICTURE_OPTIONS = { ...createBodyValidationOptions({ image: PictureField }), bodyLimit: 2 * MIB };
const VIDEO_BODY = createBodyValidationOptions({
  size: Type.Integer({ minimum: 1 }),
  print: OptionalOrNull(Type.String({ maxLength: 64 })),
});
const VIDEO_PART_OPTIONS = {
  ...createBodyValidationOptions({ at: Type.Integer({ minimum: 0 }), data: Type.String() }),
  bodyLimit: 5 * MIB,
};

/**
 * Returns the media type of a video by its first bytes; null if the format isn't supported. MOV files get the type of
 * MP4, because some browsers only play them with that type.
 */
function detectVideoType(head: Buffer): string | null {
  if (head.length > 12 && head.toString('latin1', 4, 8) === 'ftyp') return 'video/mp4';
  return head.length > 4 && head.readUInt32BE() === 0x1a45dfa3 ? 'video/webm' : null;
}

/**
 * Creates the error for a video upload that doesn't continue where the stored part ends, or that is finished before the
 * whole file has arrived. `got` is the position at which the upload has to continue.
 */
const createOffsetError = (got: number) => new HttpError(409, 'bad_offset', 'The upload stands elsewhere', { got });

export function articleAttachmentRoutes(services: LibraryServices): FastifyPluginAsyncTypebox {
  const { files } = services;

  function requireUpload(request: { params: unknown }): StoredFile {
    const { id, upload } = request.params as { id: string; upload: string };
    const file = files.findById(upload);
    if (file?.article !== id) throw createNotFoundError();
    return file;
  }

  return async (api) => {
    api.post('/library/:id/media', PICTURE_OPTIONS, async (request) => {
      const owner = { article: requireArticle(services, request).id };
      const { data } = request.body.image;
      const fingerprint = createFingerprint(data);
      const existing = files.listByOwner(owner).find((file) => file.print === fingerprint);
      return toLibraryAttachment(existing ?? files.addPicture(owner, parseJpeg(data), fingerprint));
    });

    api.post('/library/:id/video', VIDEO_BODY, async (request) => {
      const { id } = requireArticle(services, request);
      const { size, print: fingerprint = null } = request.body;
      if (size > MAX_VIDEO_BYTES) throw new HttpError(413, 'too_large', 'A video has at most 100 MB');
      const unfinishedUpload = fingerprint ? files.findUnfinishedUpload({ article: id }, size, fingerprint) : undefined;
      const upload = unfinishedUpload ?? files.beginUpload({ article: id }, { size, print: fingerprint });
      return { upload, chunk: VIDEO_PART_BYTES, got: files.getStoredBytes(upload) };
    });

    api.post('/library/:id/video/:upload', VIDEO_PART_OPTIONS, async (request) => {
      const { id, size } = requireUpload(request);
      const got = files.getStoredBytes(id);
      const bytes = Buffer.from(request.body.data, 'base64');
      if (request.body.at !== got) throw createOffsetError(got);
      if (got + bytes.length > size) throw new HttpError(413, 'too_large', 'The video is longer than was said');
      files.append(id, bytes);
      return { got: got + bytes.length };
    });

    api.post('/library/:id/video/:upload/done', async (request) => {
      const file = requireUpload(request);
      if (file.type) return toLibraryAttachment(file);
      const got = files.getStoredBytes(file.id);
      if (got < file.size) throw createOffsetError(got);
      const type = detectVideoType(Buffer.concat([...files.read(file.id, 0, 16)]));
      if (type) return toLibraryAttachment(files.finish(file.id, type));
      files.remove(file.id);
      throw new HttpError(400, 'bad_video', 'A video is an MP4, MOV or WebM file');
    });
  };
}

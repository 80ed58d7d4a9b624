/** The limits of the composer for each feed, and the check of what the user has typed. */
import type { ServerFeatures } from '../../account/client/server-features';
import type { Picture } from '../../account/outbox/outbox';
import { T } from '../../foundation/i18n';
import { MAX_LENGTH, MIN_LENGTH } from '../rules/limits';
import type { FeedKind } from '../rules/records';

export interface ComposerLimits {
  feed: FeedKind;
  allowsPictures: boolean;
  maxLength: number;
}

export type ComposerInput = Record<'title' | 'text' | 'tickers' | 'source' | 'sourceName', string>;

export type ComposerCheckResult =
  | { problem: string; field?: 'source' }
  | {
      body: {
        title: string;
        text: string;
        symbols: string[];
        images?: Picture[];
        source?: string;
        sourceName?: string;
      };
    };

/**
 * Returns the limits for posts in a feed. An older server accepts no pictures in the community feed, and only shorter
 * posts. The same limits apply while the server's features aren't known.
 */
export function getComposerLimits(
  feed: FeedKind,
  serverFeatures: Pick<ServerFeatures, 'voicePics'> | null,
): ComposerLimits {
  const isOlderServer = feed === 'community' && !serverFeatures?.voicePics;
  return {
    feed,
    allowsPictures: feed !== 'news' && !isOlderServer,
    maxLength: MAX_LENGTH.text[isOlderServer ? 'ideas' : feed],
  };
}

export function validatePost(feed: FeedKind, input: ComposerInput, pictures: readonly Picture[]): ComposerCheckResult {
  const [title, text, source, sourceName] = [
    input.title.trim(),
    input.text.trim(),
    input.source.trim(),
    input.sourceName.trim(),
  ];
  if (text.length < MIN_LENGTH.text) return { problem: T('Напишите текст') };
  const body = { title, text, symbols: input.tickers.split(/[\s,;]+/).filter(Boolean) };
  if (feed !== 'news') return { body: { ...body, ...(pictures.length > 0 && { images: [...pictures] }) } };

  if (!title) return { problem: T('Напишите заголовок новости') };
  const address = /^https?:\/\//i.test(source) ? source : `https://${source}`;
  if (!/^https?:\/\/[^\s/]+\.[^\s/]/i.test(address))
    return { problem: T('Укажите источник новости — ссылку на издание'), field: 'source' };
  return { body: { ...body, source: address, ...(sourceName && { sourceName }) } };
}

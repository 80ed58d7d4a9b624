/** Under a page: where its figures come from, and why they may be old. */
import { rich, T } from '../../../foundation/i18n';
import { html, type Markup, type Part } from '../../../foundation/text/markup';
import { isOlderThan } from '../../../foundation/time/age';
import { HOUR } from '../../../foundation/time/durations';
import { when, why } from '../../../market/documents/texts';
import type { Link, SourceDocument, SourceId } from '../../../market/documents/types';
import { warning } from './pieces';
import { facts } from '../../../foundation/ui/facts';
import { relTime } from '../../../foundation/time/date-text';

/** Only what a browser would open as a page is a link. */
function link({ name, url }: Link): Part {
  return /^https?:\/\//i.test(url) ? html`<a href="${url}" data-source="${url}">${name}</a>` : name;
}

function origin({ data, okAt }: SourceDocument): Markup {
  const { source, histSource } = data ?? {};
  const history = source && histSource && histSource.name !== source.name && histSource;
  const told = facts([
    source && rich('Источник: {s}', { s: link(source) }),
    history && rich('история — {s}', { s: link(history) }),
    okAt && T('сервер обновил {t}', { t: relTime(okAt) }),
  ]);
  return html`<p>${told}</p>`;
}

/** A quiet source says nothing for an hour: the server tries again in minutes. */
function failure({ okAt, failAt, error }: SourceDocument, quiet: boolean): string | null {
  if (!failAt || (okAt && okAt >= failAt)) return null;
  if (!quiet)
    return T('Источник не отвечает с {t}: {e}. Показаны последние данные.', { t: when(failAt), e: why(error) });
  if (!isOlderThan(okAt, HOUR)) return null;
  return T('Данные не обновлялись с {t} — источник не отвечает, сервер повторяет попытку.', {
    t: when(okAt || failAt),
  });
}

export function srcLine(record: SourceDocument, id: SourceId, offline: boolean): Markup | false {
  const quiet = id !== 'mcap';
  const failed = failure(record, quiet);
  const lines = [
    !quiet && origin(record),
    failed && warning(failed),
    offline && warning(T('Нет связи с сервером — показаны данные от {t}.', { t: when(record.at) })),
    id === 'etf' && record.data?.partial && html`<p>${T('Итог дня — сумма фондов, о которых есть данные.')}</p>`,
  ].filter(Boolean);
  return lines.length > 0 && html`<div class="win"><footer class="card mk-source">${lines}</footer></div>`;
}

/**
 * Parts that several profile sheets share: dates, the warning about a ban, the picture of a rank, and a text area with
 * a counter.
 */
import { renderWarningBox } from '../../account/sheets/form-parts';
import { T, appendReason } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import { formatDate } from '../../foundation/time/date-text';
import { isCalendarDay } from '../../foundation/time/days';
import { renderPictureWithTooltip, renderRatingLevelSticker } from '../people/sticker';
import type { RatingLevel } from '../rules/ranks';
import './shared-markup.css';

/** Formats the day of an ISO date. Empty if the text doesn't begin with a date. */
export function formatDay(date: string | null | undefined): string {
  const day = String(date).slice(0, 10);
  return isCalendarDay(day) ? formatDate(day) : '';
}

export function renderBanWarning(reason?: string, link?: Markup): Markup {
  return renderWarningBox([appendReason(T('Аккаунту временно запрещено писать в «Ruzer»'), reason), link], 'lock');
}

/**
 * Renders the picture of a rank. While the user's rating is below zero, this picture is shown beside the name instead
 * of the user's sticker.
 */
export function renderRankIcon({ key, icon, name }: RatingLevel): Markup {
  return renderPictureWithTooltip(renderRatingLevelSticker(key, icon), name);
}

/** A text area with a counter. Its text isn't part of the markup, so only the length is passed. */
export function renderTextAreaWithCounter(
  label: string,
  textLength: number,
  maxLength: number,
  attributes: Markup,
): Markup {
  return html`<label class="field"><span class="field-l">${label}<span class="hint num">${textLength} / ${maxLength}</span></span>
    <span class="in area"><textarea maxlength="${maxLength}" aria-label="${label}" ${attributes}></textarea></span></label>`;
}

/** What several of the profile's sheets show. */
import { warningBox } from '../../account/sheets/form-parts';
import { T, withReason } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import { fmtDate } from '../../foundation/time/date-text';
import { isCalendarDay } from '../../foundation/time/days';
import { renderNameBadge, levelSticker } from '../people/sticker';
import type { RatingLevel } from '../rules/ranks';
import './pieces.css';

/** The day with which a moment's text begins, in words. */
export function formatDay(moment: string | null | undefined): string {
  const day = String(moment).slice(0, 10);
  return isCalendarDay(day) ? fmtDate(day) : '';
}

export function renderBanWarning(reason?: string, way?: Markup): Markup {
  return warningBox([withReason(T('Аккаунту временно запрещено писать в «Ruzer»'), reason), way], 'lock');
}

/** Stands beside the name in place of the chosen sticker while the rating is below zero. */
export function renderRankIcon({ key, icon, name }: RatingLevel): Markup {
  return renderNameBadge(levelSticker(key, icon), name);
}

/** What is typed never enters the markup: only its `length` does. */
export function renderTextField(label: string, length: number, longest: number, attributes: Markup): Markup {
  return html`<label class="field"><span class="field-l">${label}<span class="hint num">${length} / ${longest}</span></span>
    <span class="in area"><textarea maxlength="${longest}" aria-label="${label}" ${attributes}></textarea></span></label>`;
}

/** The section of the profile editor in which users choose a sticker and a highlight, with a preview. */
import { renderHintParagraph } from '../../../account/sheets/form-parts';
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../../foundation/text/markup';
import { formatNumber } from '../../../foundation/text/numbers';
import { renderAvatar } from '../../people/avatar';
import { renderAnimatedStickerBackground, renderNegativeRatingBackground } from '../../people/effects';
import { renderGlowCssVariables } from '../../people/glow';
import { renderUserName } from '../../people/name';
import { renderRatingLevelSticker, renderSticker } from '../../people/sticker';
import { type Badge, BADGES, type Glow, GLOWS, getRankIndexOfSticker, isRankSticker } from '../../rules/look';
import { getRatingLevel, RATING_LEVELS, getRating } from '../../rules/ranks';
import type { ProfileRecord } from '../../rules/records';
import { renderRankIcon } from '../shared-markup';
import type { ProfileEdits } from './profile-edits';
import './look-picker.css';

/** Why a sticker can't be chosen yet, or an empty text if it can. */
export function getStickerLockReason(badge: string, rating: number): string {
  // A sticker without a level gets an empty row and counts as open, as does a level that starts at
  // 0. For a level from 500 and a rating of 480, the text says that 20 are missing.
  const [from, name] = RATING_LEVELS[getRankIndexOfSticker(badge)] ?? [];
  if (!name || !from || rating >= from) return '';
  return T('Откроется на звании «{l}» — ещё {n} рейтинга', { l: T(name), n: formatNumber(from - rating, 0) });
}

/** Renders one button for choosing a sticker or a highlight. An empty `key` stands for no sticker or no highlight. */
function renderChoice(
  property: 'badge' | 'glow',
  key: string,
  edits: ProfileEdits,
  label: string,
  content: MarkupPart,
  attributes?: Markup,
): Markup {
  // `edits` stores null for no choice, while the button's key is an empty text. Both are compared
  // as empty text, so the button for "none" appears pressed.
  const isChosen = (edits[property] ?? '') === key;
  // The `data-` attribute carries the key that the editor's click handlers receive. Callers that
  // pass `attributes` replace the default title and must bring their own.
  return html`<button type="button" data-${property}="${key}" aria-pressed="${String(isChosen)}" aria-label="${label}" ${attributes ?? html`title="${label}"`}>${content}</button>`;
}

/**
 * A locked sticker shows a lock and the rating it needs instead of the rank's name: with a level
 * from 500 and a rating of 480 the caption is 500. The button isn't disabled, so that a click
 * reaches the editor, which explains what is missing.
 */
function renderRankSticker([key, , name]: Badge, edits: ProfileEdits, rating: number): Markup {
  const [from = 0, rank = ''] = RATING_LEVELS[getRankIndexOfSticker(key)] ?? [];
  const isLocked = rating < from;
  const caption = isLocked ? formatNumber(from, 0) : T(rank);
  const content = html`${renderSticker(key, '', 40)}<small>${isLocked && icon('lock')}${caption}</small>`;
  const attributes = html`class="${isLocked && 'shut'}" title="${T(name)} · ${T(rank)}"`;
  return renderChoice('badge', key, edits, `${T(name)} · ${caption}`, content, attributes);
}

/**
 * A special highlight can be chosen only while a rank's sticker is selected in `edits`; saving
 * isn't needed first. `chooseSticker` keeps the same bond from the other side and removes a
 * highlight that the new sticker doesn't allow.
 */
function renderGlowSwatch([key, , , name, isSpecial]: Glow, edits: ProfileEdits): Markup {
  const attributes = html`title="${T(name)}" ${isSpecial && !isRankSticker(edits.badge) && 'disabled'}`;
  return renderChoice('glow', key, edits, T(name), html`<i style="${renderGlowCssVariables(key)}"></i>`, attributes);
}

function renderGroup(label: MarkupPart, cls: string, choices: MarkupPart, note?: string): Markup {
  return html`<div class="pv-part" role="group"><h4 class="pv-label">${label}</h4>${note && renderHintParagraph(note)}<div class="look-choices ${cls}">${choices}</div></div>`;
}

/**
 * Builds the four groups: stickers of ranks, plain stickers, plain highlights and special ones.
 * The button for no sticker stands in the first group but clears a plain sticker too, since both
 * kinds share the field `badge`.
 */
function renderChoices(edits: ProfileEdits, rating: number): Markup[] {
  const cross = icon('close');
  const [name, caption] = [T('Без стикера'), T('Нет')];
  const content = html`${cross}<small>${caption}</small>`;
  const noSticker = renderChoice('badge', '', edits, `${name} · ${caption}`, content, html`title="${name}"`);
  const ofRanks = BADGES.filter(([key]) => isRankSticker(key)).map((row) => renderRankSticker(row, edits, rating));
  const plain = BADGES.filter(([key]) => !isRankSticker(key));
  // The fifth element of a row marks a special highlight. `Boolean` makes a missing mark count as
  // plain, so each row lands in exactly one of the two groups.
  const swatches = (isSpecial: boolean) =>
    GLOWS.filter((row) => Boolean(row[4]) === isSpecial).map((row) => renderGlowSwatch(row, edits));
  // Explains the disabled swatches, and so depends on the same condition as they do.
  const needs =
    !isRankSticker(edits.badge) && html`<span class="badge">${icon('lock')}${T('со стикером звания')}</span>`;
  return [
    renderGroup(
      html`${T('Стикеры званий')}<span class="badge">${T('анимация')}</span>`,
      'look-ranks',
      [noSticker, ofRanks],
      T('Каждое звание открывает свой стикер — он оживляет профиль анимацией и открывает особые подсветки.'),
    ),
    renderGroup(
      T('Стикер рядом с именем'),
      '',
      plain.map(([key, , title]) => renderChoice('badge', key, edits, T(title), renderSticker(key, '', 34))),
    ),
    renderGroup(T('Подсветка профиля'), '', [
      renderChoice('glow', '', edits, T('Без подсветки'), cross),
      swatches(false),
    ]),
    renderGroup(html`${T('Особые подсветки')}${needs}`, 'look-special', swatches(true)),
  ];
}

/**
 * Without an effect the stage class is left out too, and the preview stays plain.
 */
function renderPreview(effect: Markup | null, photo: Markup, name: MarkupPart, caption: string): Markup {
  return html`<div class="look-preview ${effect && 'pv-stage'}"><div class="look-effect">${effect}</div>${photo}
    <div class="stretch"><p class="pv-name">${name}</p><small>${caption}</small></div></div>`;
}

function renderSection(beside: Markup, body: MarkupPart): Markup {
  return html`<section class="pv-stack look-section"><header><h3 class="title">${T('Оформление профиля')}</h3>${beside}</header>${body}</section>`;
}

/**
 * The rating and the photo come from `saved`, the name, sticker and highlight from `edits`. The
 * preview therefore follows unsaved choices, while the locks depend on the rating the server
 * reported.
 */
export function renderStickerAndHighlightPicker(saved: ProfileRecord, edits: ProfileEdits): Markup {
  const rating = getRating(saved);
  const rank = getRatingLevel(rating);
  // Falls back from the typed name to the saved one and then to a placeholder. A name of spaces
  // counts as empty.
  const [name, l] = [edits.nick.trim() || saved.nick || T('Ваше имя'), T(rank.name)];
  // Below zero there is nothing to choose, so the section ends with the preview and a note.
  // `changesOf` matches this: with a negative rating it sends neither sticker nor highlight.
  if (rank.neg) {
    const note = T(
      'Пока рейтинг ниже нуля, профиль показывает знак звания «{l}» и его анимацию — их нельзя сменить. Стикеры и подсветка вернутся, когда рейтинг снова станет выше нуля.',
      { l },
    );
    // Passing null instead of `edits` keeps a chosen sticker out of the preview; the rank's icon
    // takes its place. The photo above the note is likewise drawn without a highlight.
    const marked = [renderUserName(name, null, 'ell'), renderRankIcon(rank)];
    return renderSection(
      html`<span class="badge warn">${icon('lock')}${T('рейтинг {n}', { n: formatNumber(rating, 0) })}</span>`,
      [
        renderPreview(
          renderNegativeRatingBackground(rank),
          renderAvatar(saved.avatar, name, 52),
          marked,
          T('Звание «{l}»', { l }),
        ),
        renderHintParagraph(note),
      ],
    );
  }
  // Plain stickers have no animated background, so the effect is null for them and when no sticker
  // is chosen.
  const effect = isRankSticker(edits.badge) ? renderAnimatedStickerBackground(edits.badge) : null;
  return renderSection(html`<span class="look-rank">${renderRatingLevelSticker(rank.key, rank.icon, 22)}${l}</span>`, [
    renderPreview(
      effect,
      renderAvatar(saved.avatar, name, 52, edits.glow),
      renderUserName(name, edits, 'ell'),
      T('Так вас видят в «Ruzer»'),
    ),
    renderChoices(edits, rating),
  ]);
}

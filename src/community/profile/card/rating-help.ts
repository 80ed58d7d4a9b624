/** Explains how the rating is calculated and which ranks there are. */
import { REACTIONS } from '../../../account/client/community-kinds';
import { renderIntroParagraph, renderHintParagraph } from '../../../account/sheets/form-parts';
import { openHelpSheet } from '../../../app/kit/help-sheet';
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../../foundation/text/markup';
import { formatNumber } from '../../../foundation/text/numbers';
import { delegateClicks } from '../../../foundation/ui/click-delegation';
import { renderRatingLevelSticker, renderSticker } from '../../people/sticker';
import { renderReactionDrawing } from '../../reactions/reaction-drawing';
import { BADGES, getRankIndexOfSticker } from '../../rules/look';
import { RATING_LEVELS, NEGATIVE_LEVELS, type Rank } from '../../rules/ranks';
import { openSheet } from '../../../foundation/ui/sheets/sheets';

/** For each rule: the kind of a reaction or the name of an icon, the text, and the points. */
const RATING_RULES = [
  ['chat', 'Ответ', 1],
  ['news', 'Статья (пост)', 5],
  ['bulb', 'Идея', 10],
  ['up', 'Хорошая реакция на статью, идею или ответ (👍 ❤️ 🔥 😮 🚀 🐂)', 1],
  ['down', 'Плохая реакция на статью, идею или ответ (👎 💩 🤡)', -1],
] as const;

const ANY_REACTION = new RegExp(`(${REACTIONS.map(([, emoji]) => emoji).join('|')})`);

/** Replaces the emoji of reactions in a text with their drawings, because not every device has an emoji font. */
function replaceEmojiWithDrawings(text: string): MarkupPart {
  return text.split(ANY_REACTION).map((piece) => {
    const [kind] = REACTIONS.find(([, emoji]) => emoji === piece) ?? [];
    return kind
      ? html`<span class="pv-reaction" role="img" aria-label="${piece}">${renderReactionDrawing(kind)}</span>`
      : piece;
  });
}

export function renderRatingHelpButton(label: string): Markup {
  return html`<button type="button" class="help-btn" data-why aria-label="${label}">?</button>`;
}

function renderLine(sign: MarkupPart, words: MarkupPart, figure: string, negative = false): Markup {
  return html`<li><span aria-hidden="true">${sign}</span><span>${words}</span><b class="num ${negative && 'neg'}">${figure}</b></li>`;
}

function renderRankLine([from, name, emoji]: Rank, i: number): Markup {
  const [key, , opens = ''] = BADGES.find((badge) => getRankIndexOfSticker(badge[0]) === i) ?? [];
  const words = html`${T(name)}<small>${renderSticker(key, '', 18)} ${T(opens)}</small>`;
  return renderLine(
    renderRatingLevelSticker(`lv${i}`, emoji, 30),
    words,
    from ? T('от {n}', { n: formatNumber(from, 0) }) : '0',
  );
}

function renderNegativeRankLine([from, name, emoji]: Rank, i: number): Markup {
  const figure = i ? T('от {n}', { n: formatNumber(from, 0) }) : T('ниже нуля');
  return renderLine(renderRatingLevelSticker(`ng${i + 1}`, emoji, 30), T(name), figure, true);
}

function renderTable(title: string, lines: MarkupPart, help?: Markup): Markup {
  return html`<section class="pv-table"><header><h3 class="title">${title}</h3>${help}</header><ul>${lines}</ul></section>`;
}

function openUncountedHelp(): void {
  const text = T('Свои реакции не считаются. Удалённые и скрытые после жалоб записи из рейтинга уходят.');
  openHelpSheet(T('Что не считается'), [text]);
}

export function openRatingHelp(): void {
  const rules = RATING_RULES.map(([sign, text, points]) =>
    renderLine(
      renderReactionDrawing(sign) ?? icon(sign),
      replaceEmojiWithDrawings(T(text)),
      (points > 0 ? '+' : '') + formatNumber(points, 0),
      points < 0,
    ),
  );
  const note = T(
    'Каждое звание открывает свой стикер с анимацией профиля. Ниже нуля профиль показывает знак своего звания и его анимацию — сменить их можно, когда рейтинг снова станет выше нуля.',
  );
  const parts = [
    renderIntroParagraph(T('Рейтинг складывается из того, что человек пишет, и того, как это встречают другие:')),
    renderTable(T('Что даёт рейтинг'), rules, renderRatingHelpButton(T('Что не считается'))),
    renderTable(T('Звания'), RATING_LEVELS.map(renderRankLine)),
    renderTable(T('Отрицательный рейтинг'), NEGATIVE_LEVELS.map(renderNegativeRankLine)),
    renderHintParagraph(note),
  ];
  const { body } = openSheet({
    title: T('Рейтинг в «Ruzer»'),
    body: html`<div class="pv-stack">${parts}</div>`,
    stack: true,
    buttons: [{ text: T('Понятно'), cls: 'primary', onClick: (sheet) => sheet.close() }],
  });
  body.addEventListener('click', delegateClicks({ why: openUncountedHelp }));
}

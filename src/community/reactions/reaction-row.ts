/** The row of reactions under a post or reply. `targetKey` is the id of the post, or "c:" and the id of the reply. */
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import type { ReactionKind, Reactions } from '../rules/records';
import { sortReactionsByCount, hasMyReaction } from './reaction-counts';
import { renderReactionDrawing } from './reaction-drawing';
import './reactions.css';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';
import { $$ } from '../../foundation/ui/elements';

const REACTION_NAMES: Readonly<Record<ReactionKind, string>> = {
  up: 'Нравится',
  down: 'Не нравится',
  like: 'Люблю',
  fire: 'Огонь',
  laugh: 'Смешно',
  wow: 'Ого',
  sad: 'Грустно',
  rocket: 'Ракета',
  poop: 'Какашка',
  clown: 'Клоун',
  bull: 'Бычий настрой',
  bear: 'Медвежий настрой',
};

/** The attributes that a reaction's button has in the row and in the pop-up. */
export function renderReactionButtonAttributes(record: Reactions, kind: ReactionKind, count?: number): Markup {
  const name = T(REACTION_NAMES[kind]);
  const label = count === undefined ? name : `${name} ${count}`;
  return html`type="button" aria-pressed="${String(hasMyReaction(record, kind))}" aria-label="${label}" title="${name}"`;
}

function renderChips(key: string, record: Reactions): Markup {
  return html`${sortReactionsByCount(record).map(
    ([kind, count]) =>
      html`<button class="rx-chip" ${renderReactionButtonAttributes(record, kind, count)} data-vreact="${key}|${kind}">${renderReactionDrawing(kind)}<b>${count}</b></button>`,
  )}`;
}

/**
 * Renders the reactions and the button that adds one, followed by `buttons`. If `hasLabel` is set, the button that adds
 * a reaction also shows a text while there are no reactions.
 */
export function renderReactions(targetKey: string, record: Reactions, buttons: MarkupPart, hasLabel = false): Markup {
  const name = T('Реакция');
  return html`<span class="rx-chips" data-vrx="${targetKey}">${renderChips(targetKey, record)}</span><span class="v-acts"><button type="button" class="v-act rx-add" data-vrxpick="${targetKey}" aria-label="${name}">${icon('smile')}${hasLabel && html`<span>${name}</span>`}</button>${buttons}</span>`;
}

/** Updates the reactions wherever the post or reply is shown. The rest of its card isn't drawn again. */
export function updateReactionChips(targetKey: string, record: Reactions): void {
  for (const row of $$(`[data-vrx="${CSS.escape(targetKey)}"]`)) {
    const focused = row.contains(document.activeElement);
    reconcileHtml(row, renderChips(targetKey, record));
    if (focused && !row.contains(document.activeElement))
      row.parentElement?.querySelector<HTMLElement>('.rx-add')?.focus({ preventScroll: true });
  }
}

/** Adds and removes the user's reactions. The change is shown at once and corrected when the server responds. */
import { showRequestError } from '../../account/client/show-request-error';
import { T } from '../../foundation/i18n';
import { openSignInIfGuest } from '../kit/open-sign-in-if-guest';
import type { ClickHandlers } from '../../foundation/ui/click-delegation';
import type { ReactionKind, Reactions } from '../rules/records';
import { playReactionBurst } from './burst';
import { predictReactions, hasMyReaction } from './reaction-counts';
import { isReactionKind } from './reaction-drawing';
import { openReactionPicker } from './reaction-picker';
import { updateReactionChips } from './reaction-row';
import { vibrate } from '../../foundation/ui/elements';

export interface ReactionTarget {
  record: Reactions;
  send(kind: ReactionKind, on: boolean): Promise<Reactions | null>;
}

type FindReactionTarget = (key: string) => ReactionTarget | undefined;

/**
 * The keys of the posts and replies for which a changed reaction is being sent. Until the server responds, further
 * changes are ignored.
 */
const pendingKeys = new Set<string>();

function animateReaction(bar: Element | null, kind: ReactionKind): void {
  const findChip = (): Element | null => bar?.querySelector(`[data-vreact$="|${kind}"]`) ?? null;
  const chip = findChip();
  playReactionBurst(chip, kind, findChip);
  const count = chip?.querySelector('b');
  count?.classList.add('bump');
  count?.addEventListener('animationend', () => count.classList.remove('bump'), { once: true });
}

/**
 * Adds the user's reaction, or removes it if the user had chosen it before. After the request, the post or reply is
 * looked up again, because its list may have been reloaded in the meantime.
 */
async function toggleReaction(
  findTarget: FindReactionTarget,
  key: string,
  kind: ReactionKind,
  button: Element,
): Promise<void> {
  const target = findTarget(key);
  if (!target || pendingKeys.has(key)) return;
  const show = (counts: Reactions | null): void => {
    const { record } = findTarget(key) ?? target;
    updateReactionChips(key, Object.assign(record, { reactions: counts?.reactions ?? {}, my: counts?.my ?? [] }));
  };
  const before = { ...target.record };
  const isAdded = !hasMyReaction(before, kind);
  const bar = button.closest('.v-bar');
  pendingKeys.add(key);
  vibrate();
  show(predictReactions(before, kind, isAdded));
  if (isAdded) animateReaction(bar, kind);
  try {
    show(await target.send(kind, isAdded));
  } catch (error) {
    show(before);
    showRequestError(error);
  } finally {
    pendingKeys.delete(key);
  }
}

const openReactionSignInIfGuest = (): boolean => openSignInIfGuest(T('Чтобы ставить реакции, нужен аккаунт'));

export function createReactionClickHandlers(findTarget: FindReactionTarget): ClickHandlers {
  return {
    vreact(value, chip) {
      const separator = value.lastIndexOf('|');
      const kind = value.slice(separator + 1);
      if (!openReactionSignInIfGuest() && isReactionKind(kind))
        void toggleReaction(findTarget, value.slice(0, separator), kind, chip);
    },
    vrxpick(key, button) {
      const found = findTarget(key);
      if (!openReactionSignInIfGuest() && found)
        openReactionPicker(button, found.record, (kind) => void toggleReaction(findTarget, key, kind, button));
    },
  };
}

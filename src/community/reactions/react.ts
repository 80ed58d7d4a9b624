/** Adds and removes the user's reactions. The change is shown at once and corrected when the server responds. */
import { showRequestError } from '../../account/client/show-request-error';
import { T } from '../../foundation/i18n';
import { needAccount } from '../kit/need-account';
import type { ClickHandlers } from '../../foundation/ui/click-delegation';
import type { ReactionKind, Reactions } from '../rules/records';
import { burst } from './burst';
import { predictReactions, hasMyReaction } from './counts';
import { isKind } from './drawing';
import { picker } from './picker';
import { updateReactionChips } from './row';
import { haptic } from '../../foundation/ui/elements';

export interface ReactionTarget {
  record: Reactions;
  send(kind: ReactionKind, on: boolean): Promise<Reactions | null>;
}

type Find = (key: string) => ReactionTarget | undefined;

/** The keys of the posts and replies for which a request is running. */
const reacting = new Set<string>();

function celebrate(bar: Element | null, kind: ReactionKind): void {
  const find = (): Element | null => bar?.querySelector(`[data-vreact$="|${kind}"]`) ?? null;
  const chip = find();
  burst(chip, kind, find);
  const count = chip?.querySelector('b');
  count?.classList.add('bump');
  count?.addEventListener('animationend', () => count.classList.remove('bump'), { once: true });
}

/** Looks the post or reply up again after the request, because its list may have been reloaded in the meantime. */
async function toggle(find: Find, key: string, kind: ReactionKind, button: Element): Promise<void> {
  const tapped = find(key);
  if (!tapped || reacting.has(key)) return;
  const show = (counts: Reactions | null): void => {
    const { record } = find(key) ?? tapped;
    updateReactionChips(key, Object.assign(record, { reactions: counts?.reactions ?? {}, my: counts?.my ?? [] }));
  };
  const before = { ...tapped.record };
  const on = !hasMyReaction(before, kind);
  const bar = button.closest('.v-bar');
  reacting.add(key);
  haptic();
  show(predictReactions(before, kind, on));
  if (on) celebrate(bar, kind);
  try {
    show(await tapped.send(kind, on));
  } catch (error) {
    show(before);
    showRequestError(error);
  } finally {
    reacting.delete(key);
  }
}

const guest = (): boolean => needAccount(T('Чтобы ставить реакции, нужен аккаунт'));

export function createReactionClickHandlers(find: Find): ClickHandlers {
  return {
    vreact(value, chip) {
      const cut = value.lastIndexOf('|');
      const kind = value.slice(cut + 1);
      if (!guest() && isKind(kind)) void toggle(find, value.slice(0, cut), kind, chip);
    },
    vrxpick(key, button) {
      const found = find(key);
      if (!guest() && found) picker(button, found.record, (kind) => void toggle(find, key, kind, button));
    },
  };
}

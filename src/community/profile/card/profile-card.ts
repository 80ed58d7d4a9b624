import { showRequestError } from '../../../account/client/show-request-error';
import { server } from '../../../account/server';
import { renderTextWithSpinner, renderWarningBox } from '../../../account/sheets/form-parts';
import { views } from '../../../app/views';
import { T } from '../../../foundation/i18n';
import { recordOrEmpty } from '../../../foundation/type-guards';
import { delegateClicks } from '../../../foundation/ui/click-delegation';
import type { Sheet } from '../../../foundation/ui/sheets/sheets';
import { retryAfterReconnect } from '../../../foundation/network/retry-after-reconnect';
import type { ProfileRecord, PublicProfile } from '../../rules/records';
import type { voice } from '../../voice';
import { type PostCollection, postCollections } from '../../cards/post-registry';
import { refreshBanStatusWhileSheetIsOpen } from '../ban-status';
import { openFavoriteCoinsSheet } from '../coins/favorite-coins-sheet';
import { openProfileEditor } from '../editor/profile-editor';
import { renderProfileMessage, renderProfileCard } from './render-profile-card';
import { openRatingHelp } from './rating-help';
import { openProfileReportSheet } from './report-profile';
import { ProfileIdeaAndArticleTabs } from './profile-posts';
import { vibrate } from '../../../foundation/ui/elements';
import { toast } from '../../../foundation/ui/toasts';
import { withLoadingOverlay } from '../../../foundation/ui/loading-overlay';
import { reconcileHtml } from '../../../foundation/ui/reconcile-html';
import { openSheet } from '../../../foundation/ui/sheets/sheets';

/** Opens the profile of a user. If `id` is missing, does nothing and returns undefined. */
export function openUserProfile(id: string | null | undefined, { mine = false } = {}): Sheet | undefined {
  return id ? openProfileCard(id, mine || server.user()?.id === id) : undefined;
}

function openProfileCard(id: string, isOwn: boolean): Sheet {
  const settingsButton = {
    icon: 'settings',
    label: T('Настройки профиля'),
    onClick: () => openProfileEditor({ done: load }),
  };
  const sheet = openSheet({
    title: T('Профиль'),
    live: true,
    body: renderProfileMessage(renderTextWithSpinner(T('Загружаю профиль…'))),
    headActions: isOwn ? [settingsButton] : [],
    onClose: () => postCollections.delete(collection),
  });
  const posts = new ProfileIdeaAndArticleTabs(id, draw);
  const collection: PostCollection = {
    find(itemId) {
      const item = posts.findPost(itemId);
      return item && Object.assign(item, { feed: item.feed ?? posts.tab });
    },
    removePost(itemId) {
      if (posts.removePost(itemId)) void load();
    },
  };
  postCollections.add(collection);
  let profile: PublicProfile | null = null;

  function draw(): void {
    if (!profile || sheet.closed) return;
    reconcileHtml(sheet.body, renderProfileCard(profile, isOwn || profile.mine === true, posts.render(profile)));
  }

  async function load(): Promise<void> {
    try {
      profile = recordOrEmpty(await server.userProfile(id)) as PublicProfile;
    } catch (error) {
      if (profile) return;
      reconcileHtml(sheet.body, renderProfileMessage(renderWarningBox(server.errorText(error))));
      retryAfterReconnect(() => !profile && !sheet.closed, load);
      return;
    }
    if (profile.rating == null || sheet.closed) draw();
    else await posts.showTab();
  }

  async function refreshBan(): Promise<void> {
    if (!profile?.banned) return;
    profile = recordOrEmpty(await server.userProfile(id)) as PublicProfile;
    draw();
  }

  async function saveCoins(tickers: string[]): Promise<void> {
    try {
      await withLoadingOverlay(() => server.saveProfile<ProfileRecord>({ tickers }));
    } catch (error) {
      showRequestError(error);
      // The sheet opens again, so that the user needn't choose anew.
      if (!sheet.closed) openFavoriteCoinsSheet(tickers, saveCoins);
      return;
    }
    toast(T('Любимые монеты сохранены'), 'ok');
    await load();
  }

  function openItem(itemId: string): void {
    const item = posts.findPost(itemId);
    vibrate();
    if (item) (views['voice'] as typeof voice | undefined)?.open(item, item.feed ?? posts.tab);
  }

  const handleClick = delegateClicks({
    why: openRatingHelp,
    favadd: () => openFavoriteCoinsSheet(profile?.tickers, saveCoins),
    tab: (tab) => posts.showTab(tab === 'ideas' ? tab : 'community'),
    more: () => posts.loadMore(),
    item: openItem,
    report: () => openProfileReportSheet(id),
  });
  sheet.body.addEventListener('click', handleClick);
  refreshBanStatusWhileSheetIsOpen(sheet, refreshBan);
  void load();
  return sheet;
}

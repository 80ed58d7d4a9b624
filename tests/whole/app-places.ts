/**
 * Lists every screen and sheet, and how to open each with the diary of `sample-diary.ts`. To visit all: `for (const
 * place of await listPlaces(page)) { await openPlace(page, place); …; await closePlace(page); }`
 */
import type { Page } from 'playwright-core';
import type { Namespace } from '../../src/foundation/qz';

declare const QZ: Required<Namespace>;

export interface Place {
  /** A unique name that can be used as a file name. For a place without `open`, it is the id of the page. */
  name: string;
  /** Runs in the page and opens the place. If this is missing, the page with the id `name` is opened. */
  open?: () => unknown;
  /** Selectors of the buttons that are clicked one after the other once `open` has run. */
  press?: readonly string[];
  /** The selector of an element that is visible once the place is open. */
  shows: string;
  /**
   * What the place requires: a signed-in or signed-out user, an admin, a server with a post and an article, the
   * workspace, or a native host.
   */
  needs?: 'account' | 'admin' | 'guest' | 'posts' | 'workspace' | 'host';
}

const SHEET = '.sheet.show';
const pageOf = (id: string): string => `#view[data-view="${id}"] > *`;
const sheet = (name: string, open: Place['open'], more: Partial<Place> = {}): Place => ({
  name,
  open,
  shows: SHEET,
  ...more,
});

/** Pages that can't be opened by their id alone, and pages with several tabs, with one entry for each tab. */
const PAGES: readonly Place[] = [
  { name: 'lib-read', open: () => QZ.app.go('library'), press: ['.lib-card'], shows: '.lib-article', needs: 'posts' },
  { name: 'lib-edit', open: () => QZ.lib.editor(), shows: pageOf('lib-edit'), needs: 'admin' },
  { name: 'bot', open: () => QZ.app.go('bot'), press: ['[data-bottab]:first-child'], shows: pageOf('bot') },
  { name: 'bot-second', open: () => QZ.app.go('bot'), press: ['[data-bottab]:last-child'], shows: pageOf('bot') },
  { name: 'voice', open: () => QZ.app.go('voice'), press: ['[data-vtab=news]'], shows: pageOf('voice') },
  { name: 'voice-posts', open: () => QZ.app.go('voice'), press: ['[data-vtab=community]'], shows: pageOf('voice') },
];

const DIARY: readonly Place[] = [
  sheet('buy', () => QZ.forms.opForm?.('buy')),
  sheet('deposit', () => QZ.forms.opForm?.('deposit')),
  sheet('deposit-of-money', () => QZ.forms.opForm?.('deposit'), {
    press: ['.sheet:not([inert]) [data-cur]:last-child'],
  }),
  sheet('transfer', () => QZ.forms.opForm?.('transfer')),
  sheet('edit-sale', () => QZ.forms.opForm?.(null, 'sale')),
  sheet('delete-sale', () => QZ.forms.deleteOp?.('sale')),
  sheet('trade-card', () => void QZ.forms.tradeCard?.('sale')),
  sheet('arrange-operations', () => void QZ.arrangeOperations()),
  sheet('new-asset', () => QZ.forms.assetForm?.()),
  sheet('edit-asset', () => QZ.forms.assetForm?.('BTC')),
  sheet('all-assets', () => QZ.forms.assetsManager?.()),
  sheet('delete-asset', () => QZ.forms.deleteAsset?.('SOL')),
  sheet('plan', () => QZ.forms.categoriesEditor?.()),
  sheet('category', () => QZ.forms.categoryEditor?.('Основные монеты')),
  sheet('category-plan', () => QZ.forms.subPlanEditor?.('Основные монеты')),
  sheet('new-stake', () => QZ.staking.form()),
  sheet('stake', () => QZ.staking.detail('stake')),
  sheet('portfolios', () => QZ.pf.pickerSheet()),
  sheet('new-portfolio', () => QZ.pf.createDialog()),
  sheet('link-exchange', () => void QZ.apiui.connect({ name: 'Биржа' }), { needs: 'host' }),
  sheet('link-wallet', () => void QZ.apiui.wallet({ name: 'Кошелёк' })),
  sheet('files', () => QZ.forms.dataSheet?.()),
  sheet('excel', () => QZ.forms.exportExcel?.()),
];

const openAsset = (): unknown => QZ.forms.assetDetail?.('BTC');
function openCandles(): void {
  const { AssetChart, fullscreenChart } = QZ.vc;
  const inst = QZ.candles.instrument('aggregate', 'BTCUSDT');
  if (AssetChart) fullscreenChart?.('BTC', (body) => new AssetChart(body, { inst, tf: '1h', fullscreen: true }));
}
const inTab = (name: string, press: string[]): Place => ({
  name,
  open: openAsset,
  press,
  shows: '.term-cell canvas',
  needs: 'workspace',
});

const MARKET: readonly Place[] = [
  { name: 'asset', open: openAsset, shows: `${SHEET}, .term-cell canvas` },
  { name: 'full-chart', open: openCandles, shows: '.chart-overlay canvas' },
  { name: 'indicators', open: openCandles, press: ['.chart-overlay [data-ck=studies]'], shows: '.cki-catalogue.show' },
  inTab('workspace-second-panel', ['[data-wmode]:nth-child(2)']),
  inTab('workspace-community', ['[data-wmode=voice]']),
  inTab('workspace-first-panel', ['[data-wmode]']),
  { ...inTab('workspace-search', ['[data-wadd]']), shows: SHEET },
  { ...inTab('workspace-demo', ['[data-wdemo]']), shows: '.tw' },
  sheet('quotes', () => QZ.forms.quotesEditor?.()),
  sheet('find-instrument', () => QZ.forms.instrumentSearch?.(() => {})),
  sheet('alerts', () => QZ.forms.alertsSheet?.()),
  sheet('new-alert', () => void QZ.forms.alertForm?.()),
  sheet('liquidation-alert', () => QZ.liq.ruleForm?.()),
];

const PERSON: readonly Place[] = [
  sheet('sign-in', () => void QZ.forms.signInSheet?.(), { needs: 'guest' }),
  sheet('sign-up', () => void QZ.forms.authSheet?.(), { needs: 'guest' }),
  sheet('password', () => void QZ.forms.changePasswordSheet?.(), { needs: 'account' }),
  sheet('profile', () => void QZ.profile.mine(), { needs: 'account' }),
  sheet('edit-profile', () => void QZ.profile.editSheet(), { needs: 'account' }),
  sheet('new-post', () => QZ.app.go('voice'), {
    press: ['[data-vtab=community]', '[data-vcompose]'],
    needs: 'account',
  }),
  sheet('thread', () => QZ.app.go('voice'), { press: ['[data-vtab=community]', '[data-vthread]'], needs: 'posts' }),
  sheet('lock-code', () => void QZ.lock.setup()),
];

const APP: readonly Place[] = [
  { name: 'side-menu', open: () => QZ.app.drawer.open(), shows: '.drawer.show' },
  sheet('support', () => QZ.forms.supportForm?.()),
  sheet('donate', () => QZ.forms.donateSheet?.()),
  sheet('update', () => void QZ.update.sheet()),
  sheet('release-notes', () => void QZ.whatsNew.full()),
  sheet('weather', () => QZ.forms.weatherSheet?.()),
  { name: 'tour', open: () => QZ.tour.start(true), shows: '.tour.show' },
  { name: 'setup-start', open: () => QZ.setup.open('start'), shows: '.setup.show .setup-win', needs: 'guest' },
  { name: 'setup-categories', open: () => QZ.setup.open('cats'), shows: '.setup.show .setup-win' },
  { name: 'setup-assets', open: () => QZ.setup.open('assets'), shows: '.setup.show .setup-win' },
];

/**
 * Returns all places that can be opened in this page. `posts` says that the server has a post and an article. Screens
 * that aren't listed above are added from `QZ.views`, so that none is forgotten.
 */
export async function listPlaces(page: Page, { posts = false } = {}): Promise<Place[]> {
  const { ids, ...has } = await page.evaluate(() => ({
    ids: Object.keys(QZ.views),
    account: QZ.server.signedIn(),
    admin: QZ.server.isAdmin(),
    guest: !QZ.server.signedIn(),
    workspace: QZ.term.enabled(),
    host: 'QZAndroid' in globalThis,
  }));
  const plain = ids.filter((id) => !PAGES.some(({ name }) => name === id));
  const all: Place[] = plain.map((id) => ({ name: id, shows: pageOf(id) }));
  all.push(...PAGES, ...DIARY, ...MARKET, ...PERSON, ...APP);
  return all.filter(({ needs }) => !needs || { ...has, posts }[needs]);
}

/** Opens a place and waits until it is visible. Its data may still be loading. */
export async function openPlace(page: Page, { name, open, press = [], shows }: Place): Promise<void> {
  await (open ? page.evaluate(open) : page.evaluate((id) => QZ.app.go(id), name));
  for (const button of press) await page.locator(button).first().dispatchEvent('click');
  await page.locator(shows).locator('visible=true').first().waitFor();
}

/**
 * Runs in the page: closes sheets, the side menu, the tour and the set-up, and shows the diary instead of an open chart
 * tab.
 */
export function closeAllLayers(): void {
  for (let layers = 0; layers < 5 && QZ.ui.closeTopSheet(); layers++);
  QZ.app.overlay?.close();
  QZ.app.drawer.close();
  QZ.tour.close();
  QZ.setup.close();
  QZ.term.home();
}

export const closePlace = (page: Page): Promise<void> => page.evaluate(closeAllLayers);

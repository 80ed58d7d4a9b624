import type { engine } from './diary/engine';
import type { operationActions } from './diary/operationActions';
import type { pf } from './app/pf';
import type { sumpf } from './app/sumpf';
import type { i18n, T } from './foundation/i18n';
import type { renderAssetIcon, icon } from './foundation/icons';
import type { logos } from './foundation/logos';
import type { Markup } from './foundation/text/markup';
import type { native } from './foundation/native';
import type { net } from './foundation/net';
import type { Sheet } from './foundation/ui/sheets/sheets';
import type { store } from './foundation/store';
import type { ui } from './foundation/ui';
import type { util } from './foundation/util';
import type { accountForms } from './account/account-forms';
import type { qr } from './account/qr';
import type { server } from './account/server';
import type { cloud } from './account/cloud';
import type { cloudForms } from './account/cloud-sheets/forms';
import type { lock } from './account/lock';
import type { supportMessages, supportForms } from './account/support';
import type { alerts } from './alerts/alerts';
import type { alertForms } from './alerts/sheets/alerts-sheet';
import type { app } from './app/app';
import type { quoteForms } from './app/quotes/quotes-editor';
import type { vc } from './app/vc';
import type { views } from './app/views';
import type { chartkit } from './charts/chartkit';
import type { charts } from './charts/charts';
import type { chartWidgets } from './charts/widgets/chart-widgets';
import type { fileForms, importer, xlsx, xlsxw, zip } from './excel/excel';
import type { exporter } from './excel/exporter';
import type { cardForms } from './forms/forms';
import type { DiaryForms } from './forms/types';
import type { api } from './linked/api';
import type { apiLinks } from './linked/apiLinks';
import type { apiui } from './linked/apiui';
import type { wallet } from './linked/wallet';
import type { candles } from './market/candles';
import type { cb } from './market/rates/cb';
import type { cbr } from './market/rates/cbr';
import type { chartEvents } from './market/chartEvents';
import type { currency } from './market/currency';
import type { earn } from './market/rates/earn';
import type { ex } from './market/ex';
import type { fx } from './market/rates/fx';
import type { liq } from './market/liq';
import type { markets } from './market/markets';
import type { calculateDifficultyChanges, calculateNextHalving } from './market/datasets/difficulty';
import type { mexc } from './market/mexc';
import type { series } from './market/series';
import type { ticks } from './market/ticks';
import type { tv } from './market/shares/tv';
import type { yahoo } from './market/shares/yahoo';
import type { chartTradeModule } from './trading/chartTrade';
import type { botModule } from './trading/bot';
import type { liquidationBotModule } from './trading/liqbot';
import type { paperModule } from './trading/paper';
import type { replayModule } from './trading/replay';
import type { columnsModule } from './workspace/columns';
import type { workspaceModule } from './workspace/term';
import type { watchlistModule } from './workspace/watchlist';
import type { cond } from './settings/cond';
import type { SETTINGS_GROUPS } from './settings/frame/groups';
import type { notice } from './settings/notice';
import type { update } from './settings/update';
import type { whatsNew } from './settings/whatsNew';
import type { liquidationPageFunctions } from './views/liquidations/liquidations';
import type { marketAlertForms } from './views/markets/market-alert-form';
import type { journalFunctions } from './views/operations/journal';
import type { TileDrag } from './views/operations/tile-drag';
import type { portfolioSetup } from './views/setup/setup';
import type { staking } from './views/staking/staking';
import type { tour } from './views/tour/tour';
import type { lib } from './community/lib';
import type { profile } from './community/profile';
import type { rx3d } from './community/rx3d';
import type { STICKER_SHEETS } from './community/stickers/sticker-sheets';
import type { themeForms } from './themes/page/themes';
import type { card } from './themes/card';
import type { bull } from './themes/bulls/bull';
import type { ws } from './themes/newspaper/ws';
import type { seasonFx } from './themes/season/seasonFx';
import type { fb } from './themes/football/fb';
import type { STADIUM_PICTURES } from './themes/football/pictures';
import type { renderAppLogoOfTheme, renderCommunityLogoOfTheme } from './themes/logo';
import type { renderAutumnLogo } from './themes/logo/autumn';
import type { LOGO_THEMES } from './themes/logo/logo-colours';
import type { WallCameras } from './themes/petersburg/pictures';
import type { spb } from './themes/petersburg/spb';
import type { snow } from './themes/snow';
import type { WINTER_PICTURES } from './themes/winter/pictures';
import type { wx } from './themes/wx';

declare module './foundation/qz' {
  /**
   * Lists what `QZ` contains, with the types. Most entries are modules, which are objects of functions; some are single
   * functions. They are grouped by layer, from the lowest up, because `scripts/layers.ts` reads the layers here.
   */
  interface Modules {
    // foundation
    T: typeof T;
    i18n: typeof i18n;
    util: typeof util;
    native: typeof native;
    net: typeof net;
    store: typeof store;
    logos: typeof logos;
    icon: typeof icon;
    coin: typeof renderAssetIcon;
    ui: typeof ui;
    // diary
    engine: typeof engine;
    operationActions: typeof operationActions;
    // market
    cbr: typeof cbr;
    cb: typeof cb;
    fx: typeof fx;
    earn: typeof earn;
    currency: typeof currency;
    ex: typeof ex;
    mexc: typeof mexc;
    ticks: typeof ticks;
    tv: typeof tv;
    yahoo: typeof yahoo;
    candles: typeof candles;
    chartEvents: typeof chartEvents;
    series: typeof series;
    liq: typeof liq & Partial<typeof liquidationPageFunctions>;
    markets: typeof markets;
    mkDiffRows: typeof calculateDifficultyChanges;
    mkHalving: typeof calculateNextHalving;
    // app
    app: typeof app;
    pf: typeof pf;
    sumpf: typeof sumpf;
    vc: typeof vc & Partial<typeof chartWidgets> & Partial<typeof replayModule>;
    /** The screens by their id; see the type `View`. */
    views: typeof views;
    // charts
    charts: typeof charts;
    chartkit: typeof chartkit;
    // forms
    /** The functions that open forms. Each area of the app adds its own. */
    forms: Partial<
      typeof quoteForms &
        DiaryForms &
        typeof cardForms &
        typeof alertForms &
        typeof accountForms &
        typeof cloudForms &
        typeof supportForms &
        typeof fileForms &
        typeof themeForms
    >;
    // views
    setup: typeof portfolioSetup;
    staking: typeof staking;
    mkAlerts: typeof marketAlertForms;
    opsJournal: typeof journalFunctions;
    /**
     * Returns the tile of the operations screen that the user is pressing or dragging, or null if there is none. Cloud
     * synchronization waits until the tile is released.
     */
    opsDrag: () => TileDrag | null;
    arrangeOperations: () => Sheet;
    tour: typeof tour;
    // alerts
    alerts: typeof alerts;
    // account
    server: typeof server & Partial<typeof supportMessages>;
    cloud: typeof cloud;
    qr: typeof qr;
    lock: typeof lock;
    securityPage: () => Markup;
    /** Handles a click on the security page. Returns whether the click was handled. */
    securityClick: (event: MouseEvent) => boolean;
    // linked
    api: typeof api;
    apiui: typeof apiui;
    wallet: typeof wallet;
    apiLinks: typeof apiLinks;
    // trading
    liqbot: typeof liquidationBotModule;
    bot: typeof botModule;
    paper: typeof paperModule;
    chartTrade: typeof chartTradeModule;
    // workspace
    term: typeof workspaceModule;
    watchlist: typeof watchlistModule;
    columns: typeof columnsModule;
    // settings
    settingsGroups: typeof SETTINGS_GROUPS;
    cond: typeof cond;
    notice: typeof notice;
    update: typeof update;
    whatsNew: typeof whatsNew;
    // community
    STK: typeof STICKER_SHEETS;
    lib: typeof lib;
    rx3d: typeof rx3d;
    profile: typeof profile;
    // excel
    zip: typeof zip;
    xlsx: typeof xlsx;
    xlsxw: typeof xlsxw;
    importer: typeof importer;
    exporter: typeof exporter;
    // themes
    card: typeof card;
    jvLogo: typeof renderAppLogoOfTheme;
    voiceMark: typeof renderCommunityLogoOfTheme;
    autumnLogo: typeof renderAutumnLogo;
    LOGO_THEMES: typeof LOGO_THEMES;
    SPB3D: WallCameras;
    SPB3D_HD: number;
    FB3D: typeof STADIUM_PICTURES;
    WN3D: typeof WINTER_PICTURES;
    wx: typeof wx;
    snow: typeof snow;
    spb: typeof spb;
    spbIcon: typeof spb.icon;
    fb: typeof fb;
    fbIcon: typeof fb.icon;
    bull: typeof bull;
    ws: typeof ws;
    seasonFx: typeof seasonFx;
    spbThumb: () => Markup;
    fbThumb: () => Markup;
    wsThumb: () => Markup;
  }
}

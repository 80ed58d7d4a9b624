/** The tab of the rebalancing bot: the strategy's form and the result of the last simulation. */
import { save } from '../../app/save';
import { T } from '../../foundation/i18n';
import { html } from '../../foundation/text/markup';
import type { ClickHandlers } from '../../foundation/ui/click-delegation';
import { bindClickHandlers, type PageSession } from '../../views/markets/kit/page-session';
import { drawForm } from '../bot-forms/fields';
import { type RunOutcome, run, type ThresholdSweep, getSymbolsToLoad, SWEEP_THRESHOLDS } from '../rebalance/run';
import { conf, fromPortfolio, tickerOf, DEFAULT_THRESHOLD } from '../rebalance/settings';
import { getTradedCategories } from '../rebalance/simulate';
import type { RebalanceSettings } from '../rebalance/types';
import { assetsSheet } from './assets-sheet';
import { renderIntro, page } from './frame';
import { createResultChart, resHtml, sweepHtml } from './result-card';
import { readStrategyField, stratHtml, getInvalidTargetSum } from './strategy-card';
import { $ } from '../../foundation/ui/elements';
import { toast } from '../../foundation/ui/toasts';
import { fitAll } from '../../foundation/ui/fit-text';
import { dayNow, addDays } from '../../foundation/time/days';

/**
 * The last simulation, which stays when the user leaves the page. `page` is the page of the full list of trades, or
 * null while only the latest trades are shown.
 */
let last: { result: RunOutcome['result']; page: number | null } | null = null;

/**
 * The handlers don't patch the page themselves. They change the settings, `last` or a private
 * field, and then `draw` builds the whole tab again from these. `last` belongs to the module, so a
 * new instance shows the previous result at once, while the progress text and the table of
 * thresholds start empty.
 */
export class CategoriesTab {
  /**
   * The text shown while a simulation loads. An empty text means that no run is in progress, and
   * `draw` passes this on to the form as a flag.
   */
  private busy = '';
  /**
   * The table of tried thresholds, or null to leave its card out. It belongs to one threshold
   * mode, so a change of mode clears it.
   */
  private sweep: ThresholdSweep | null = null;
  /**
   * Increased at the start of each run. A run compares its own number with this one after waiting,
   * to find out whether a newer run has replaced it.
   */
  private newestRun = 0;
  /** The result that the chart shows now, and the chart's element. */
  private plotted: { result: object; place: HTMLElement } | null = null;

  constructor(
    private readonly visit: PageSession,
    private readonly root: HTMLElement,
  ) {
    // The listeners sit on `root` and not on the form's elements, so they are attached once,
    // however often `draw` renews the content.
    bindClickHandlers(root, this.presses());
    root.addEventListener('change', ({ target }) => {
      if (!(target instanceof HTMLInputElement)) return;
      readStrategyField(target, conf());
      save();
      this.draw(target);
    });
    this.draw();
  }

  private draw(committedField?: EventTarget): void {
    // A simulation or the assets sheet can call back after the user has left the page, when
    // nothing may be drawn any more.
    if (this.visit.over) return;
    const settings = conf();
    const about = T(
      'Пока симулятор: бот проверяет стратегию ребалансировки категорий на исторических ценах. Реальных сделок он не совершает.',
    );
    const strategy = html`<div class="win">${renderIntro('bot', T('Торговый бот'), about)}${stratHtml(settings, this.busy !== '')}</div>`;
    const result = html`<div class="win">${resHtml(last?.result ?? null, this.busy, last?.page ?? null)}</div>`;
    const sweep = this.sweep && html`<div class="win">${sweepHtml(this.sweep, settings)}</div>`;
    drawForm(
      this.root,
      page(html`<div class="bot-columns">${strategy}<div class="mk-page">${result}${sweep}</div></div>`),
      committedField,
    );
    // Must follow `drawForm`, because `plot` looks for the chart's element in the markup that was
    // just drawn.
    this.plot();
    fitAll(this.root);
  }

  /**
   * Fills the empty chart element of the result card. While a run is loading, or after one that
   * ended with an error, there is no chart to fill.
   */
  private plot(): void {
    const place = $('.bot-chart .chart', this.root);
    const result = last?.result;
    if (!place || !result || 'err' in result) return;
    // `draw` also runs after each edit of the form. If both the element and the result are the
    // same objects as before, the chart already has its data.
    if (this.plotted?.place === place && this.plotted.result === result) return;
    this.plotted = { place, result };
    this.visit.chart(place, { kind: 'lines' }).set(createResultChart(result), { fitAll: true });
  }

  /**
   * Changes settings. The first `conf()` returns the stored object, and the second one corrects settings that don't fit
   * together.
   */
  private set(changes: Partial<Record<keyof RebalanceSettings, unknown>>): void {
    Object.assign(conf(), changes);
    conf();
    save();
    this.draw();
  }

  private async run(withSweep = false): Promise<void> {
    // On a touch screen the input keeps the focus when a button is pressed. Removing the focus stores what was typed.
    if (document.activeElement instanceof HTMLInputElement) document.activeElement.blur();
    // Read after the blur: losing the focus fires `change` synchronously, and the listener in the
    // constructor writes the typed value to the settings first.
    const settings = conf();
    // Copied before the wait, because `settings` is the stored object and a click can change its
    // mode while prices load.
    const { mode } = settings;
    if (getInvalidTargetSum(settings) !== null) return void toast(T('Сумма целей должна быть 100%'), 'err');
    if (getTradedCategories(settings.cats).length === 0)
      return void toast(T('Добавьте активы в категории с целью больше нуля'), 'err');
    const runNumber = ++this.newestRun;
    this.busy = T('Загружаю историю цен: {n}', { n: getSymbolsToLoad(settings).map(tickerOf).join(', ') });
    // A run with a sweep removes the old table at the start. A plain run keeps it, since the tried
    // thresholds still belong to the same mode.
    if (withSweep) this.sweep = null;
    this.draw();

    const { result, sweep } = await run(settings, withSweep ? SWEEP_THRESHOLDS[mode] : undefined);
    // An outdated run leaves `busy` alone too, because that text now belongs to the newer run.
    if (this.visit.over || runNumber !== this.newestRun) return;
    last = { result, page: null };
    this.busy = '';
    // The tried thresholds are in the unit of the mode the run started with. If the user has
    // changed the mode since, the table is dropped, but the result is still shown.
    if (sweep && conf().mode === mode) this.sweep = sweep;
    this.draw();
    const newCard = $(sweep ? '.bot-sweep' : '.mk-page .card-head', this.root);
    newCard?.scrollIntoView({ block: sweep ? 'start' : 'nearest', behavior: 'smooth' });
  }

  private turnTo(page: number | null): void {
    if (last) last.page = page;
    this.draw();
  }

  private editAssets(index: number): void {
    const category = conf().cats[index];
    if (!category) return;
    assetsSheet(category, (assets) =>
      this.set({
        cats: conf().cats.map((cat, i) => (i === index && cat.name === category.name ? { ...cat, assets } : cat)),
      }),
    );
  }

  private presses(): ClickHandlers {
    return {
      mode: (mode) => {
        // Compared before `set`, which overwrites the stored mode.
        if (mode !== conf().mode) this.sweep = null;
        // The threshold's number means something else in each mode, so choosing a mode also puts
        // back that mode's default.
        this.set({ mode, threshold: DEFAULT_THRESHOLD[mode === 'rel' ? mode : 'pp'] });
      },
      freq: (freq) => this.set({ freq }),
      tf: (tf) => this.set({ tf }),
      // An empty `to` leaves the end of the period open. With 30 days, the period starts 30 days
      // before today.
      quick: (days) => this.set({ from: addDays(dayNow(), -Number(days)), to: '' }),
      assets: (index) => this.editAssets(Number(index)),
      portfolio: () => this.set(fromPortfolio()),
      run: () => this.run(),
      sweep: () => this.run(true),
      thr: (threshold) => {
        this.set({ threshold });
        void this.run();
      },
      // The same button opens and closes the full list. `== null` covers both a missing result and
      // the short list, which lead to page 0. On page 0 or later, the next press gives null and
      // closes the list.
      all: () => this.turnTo(last?.page == null ? 0 : null),
      trades: (page) => {
        this.turnTo(Number(page));
        // Searched after `turnTo`, because the rows of the new page exist only once it has drawn
        // them.
        $('.bot-trade', this.root)?.scrollIntoView({ block: 'center' });
      },
    };
  }
}

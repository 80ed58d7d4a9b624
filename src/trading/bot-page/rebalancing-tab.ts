/** The tab of the rebalancing bot: the strategy's form and the result of the last simulation. */
import { saveDiaryLater } from '../../app/save';
import { T } from '../../foundation/i18n';
import { html } from '../../foundation/text/markup';
import type { ClickHandlers } from '../../foundation/ui/click-delegation';
import { bindClickHandlers, type MarketPageSession } from '../../views/markets/kit/page-session';
import { updateFormKeepingEditedField } from '../bot-forms/fields';
import {
  type RebalancingOutcome,
  runRebalancingSimulation,
  type ThresholdComparison,
  getPairsToLoad,
  COMPARED_THRESHOLDS,
} from '../rebalance/run-simulation';
import {
  getRebalanceSettings,
  createTargetsFromPortfolio,
  getPairTicker,
  DEFAULT_THRESHOLD,
} from '../rebalance/rebalance-settings';
import { filterCategoriesWithTargetAndAssets } from '../rebalance/simulate';
import type { RebalanceSettings } from '../rebalance/types';
import { openCategoryAssetsSheet } from './assets-sheet';
import { renderBotIntro, renderBotPage } from './page-markup';
import { createSimulationChartData, renderRebalancingResult, renderThresholdComparison } from './result-card';
import {
  updateRebalancingSetting,
  renderRebalancingStrategyCard,
  getTargetTotalUnless100Percent,
} from './strategy-card';
import { $ } from '../../foundation/ui/elements';
import { toast } from '../../foundation/ui/toasts';
import { fitMarkedTexts } from '../../foundation/ui/fit-text';
import { getToday, addDays } from '../../foundation/time/days';

/**
 * The result of the last simulation, which stays when the user leaves the page. `page` is the page of the full list of
 * trades, or null while only the latest trades are shown.
 */
let lastRun: { result: RebalancingOutcome['result']; page: number | null } | null = null;

/**
 * Links the settings, the simulation and the cards. A press or an edited field changes the stored
 * settings or the state kept here, and `draw` then renders everything from that state. Results
 * live in `lastRun` outside the class, so they outlast an instance. The progress text, the
 * comparison and the run counter don't.
 */
export class RebalancingTab {
  /**
   * Not empty from the start of a run until its result arrives. Meanwhile it replaces the result
   * card's content and disables the form's two run buttons.
   */
  private progressText = '';
  /**
   * Null hides the comparison card. The thresholds in it are in the unit of one mode, so it must
   * not outlive a change of mode.
   */
  private thresholdComparison: ThresholdComparison | null = null;
  /**
   * Tells runs apart when several overlap. A started simulation isn't cancelled. Its result is
   * ignored if this number has grown in the meantime.
   */
  private lastRunNumber = 0;
  /**
   * The simulation result that the chart shows now, and the chart's element. The chart gets new data only if one of
   * them has changed.
   */
  private shownChart: { result: object; place: HTMLElement } | null = null;

  constructor(
    private readonly pageSession: MarketPageSession,
    private readonly root: HTMLElement,
  ) {
    bindClickHandlers(root, this.createClickHandlers());
    // `change` bubbles from the inputs up to the root, so one listener serves all fields,
    // including those that later redraws add.
    root.addEventListener('change', ({ target }) => {
      if (!(target instanceof HTMLInputElement)) return;
      updateRebalancingSetting(target, getRebalanceSettings());
      saveDiaryLater();
      // Passes on the field that was just edited, so that the form's update can tell it from a
      // field that is still being typed in.
      this.draw(target);
    });
    this.draw();
  }

  private draw(committedField?: EventTarget): void {
    // Simulations and the assets sheet finish at their own time, possibly after the page was
    // closed.
    if (this.pageSession.isClosed) return;
    const settings = getRebalanceSettings();
    const about = T(
      'Пока симулятор: бот проверяет стратегию ребалансировки категорий на исторических ценах. Реальных сделок он не совершает.',
    );
    const strategy = html`<div class="win">${renderBotIntro('bot', T('Торговый бот'), about)}${renderRebalancingStrategyCard(settings, this.progressText !== '')}</div>`;
    const result = html`<div class="win">${renderRebalancingResult(lastRun?.result ?? null, this.progressText, lastRun?.page ?? null)}</div>`;
    const comparison =
      this.thresholdComparison &&
      html`<div class="win">${renderThresholdComparison(this.thresholdComparison, settings)}</div>`;
    updateFormKeepingEditedField(
      this.root,
      renderBotPage(html`<div class="bot-columns">${strategy}<div class="mk-page">${result}${comparison}</div></div>`),
      committedField,
    );
    // The order matters: the chart's element and the texts to fit come from the markup that was
    // inserted just above.
    this.drawResultChart();
    fitMarkedTexts(this.root);
  }

  /**
   * The result card renders only an empty place for the chart, and this method fills it. It has
   * nothing to do before the first run, during a run, or when the result is an error.
   */
  private drawResultChart(): void {
    const place = $('.bot-chart .chart', this.root);
    const result = lastRun?.result;
    if (!place || !result || 'err' in result) return;
    // Compares objects by identity. Editing a field redraws the page but leaves `lastRun.result`
    // the same object, so the chart isn't given the same data and fitted again. After a new run
    // the result differs, and the data is set.
    if (this.shownChart?.place === place && this.shownChart.result === result) return;
    this.shownChart = { place, result };
    this.pageSession
      .getOrCreateChart(place, { kind: 'lines' })
      .set(createSimulationChartData(result), { fitAll: true });
  }

  /** Changes settings, corrects those that don't fit together, saves them and updates the page. */
  private changeSettings(changes: Partial<Record<keyof RebalanceSettings, unknown>>): void {
    Object.assign(getRebalanceSettings(), changes);
    // The returned value isn't needed. This second call makes the corrections, so it has to stand
    // after the assignment and before saving and drawing.
    getRebalanceSettings();
    saveDiaryLater();
    this.draw();
  }

  /**
   * Checks the settings, shows the progress, waits for the simulation and then publishes its
   * result. With `comparesThresholds` it also has a set of thresholds tried, which depends on the
   * mode.
   */
  private async run(comparesThresholds = false): Promise<void> {
    // On a touch screen the input keeps the focus when a button is pressed. Removing the focus stores what was typed.
    if (document.activeElement instanceof HTMLInputElement) document.activeElement.blur();
    // Must come after the blur, whose `change` event runs the constructor's listener synchronously
    // and so stores the last typed value.
    const settings = getRebalanceSettings();
    // Kept separately, because the settings object can change during the wait, and the comparison
    // must be matched with the mode it was computed for.
    const { mode } = settings;
    // Both checks come before the run number is increased, so a refused run neither disturbs one
    // that is still loading nor clears an earlier comparison.
    if (getTargetTotalUnless100Percent(settings) !== null) return void toast(T('Сумма целей должна быть 100%'), 'err');
    if (filterCategoriesWithTargetAndAssets(settings.cats).length === 0)
      return void toast(T('Добавьте активы в категории с целью больше нуля'), 'err');
    const runNumber = ++this.lastRunNumber;
    this.progressText = T('Загружаю историю цен: {n}', { n: getPairsToLoad(settings).map(getPairTicker).join(', ') });
    // The old comparison disappears as soon as a new one is requested. A run without comparison
    // leaves it on the page, so the user can try its thresholds one after another.
    if (comparesThresholds) this.thresholdComparison = null;
    this.draw();

    const { result, thresholdComparison: comparison } = await runRebalancingSimulation(
      settings,
      comparesThresholds ? COMPARED_THRESHOLDS[mode] : undefined,
    );
    // Returns before anything is stored. If run 1 ends after run 2 has started, the numbers are 1
    // and 2, and run 1 must not replace the result or clear the progress text of run 2.
    if (this.pageSession.isClosed || runNumber !== this.lastRunNumber) return;
    // A new result starts with the short list of trades, because a page chosen for the previous
    // result may not exist in this one.
    lastRun = { result, page: null };
    this.progressText = '';
    // If the mode was changed during the wait, the comparison would show its thresholds with the
    // wrong unit, so it is left out.
    if (comparison && getRebalanceSettings().mode === mode) this.thresholdComparison = comparison;
    this.draw();
    // Looked up after `draw`, when the card exists. If the comparison was left out because of a
    // changed mode, nothing is found and the page doesn't scroll.
    const newCard = $(comparison ? '.bot-sweep' : '.mk-page .card-head', this.root);
    newCard?.scrollIntoView({ block: comparison ? 'start' : 'nearest', behavior: 'smooth' });
  }

  /**
   * Stores the page next to the result, so it also survives leaving the tab. Without a result
   * there is nothing to page through, and the call just redraws.
   */
  private showTradesPage(page: number | null): void {
    if (lastRun) lastRun.page = page;
    this.draw();
  }

  private editAssets(index: number): void {
    const category = getRebalanceSettings().cats[index];
    if (!category) return;
    openCategoryAssetsSheet(category, (assets) =>
      this.changeSettings({
        cats: getRebalanceSettings().cats.map((cat, i) =>
          i === index && cat.name === category.name ? { ...cat, assets } : cat,
        ),
      }),
    );
  }

  private createClickHandlers(): ClickHandlers {
    return {
      mode: (mode) => {
        // Must stand before `changeSettings`, or the stored mode would already equal the new one
        // and the comparison would stay.
        if (mode !== getRebalanceSettings().mode) this.thresholdComparison = null;
        // A threshold in percentage points can't be carried over to percent of the target, so the
        // new mode starts with its own default.
        this.changeSettings({ mode, threshold: DEFAULT_THRESHOLD[mode === 'rel' ? mode : 'pp'] });
      },
      freq: (freq) => this.changeSettings({ freq }),
      tf: (tf) => this.changeSettings({ tf }),
      // Clearing the end date makes the period run up to today. A preset of 90 days sets the start
      // to 90 days ago.
      quick: (days) => this.changeSettings({ from: addDays(getToday(), -Number(days)), to: '' }),
      assets: (index) => this.editAssets(Number(index)),
      portfolio: () => this.changeSettings(createTargetsFromPortfolio()),
      run: () => this.run(),
      sweep: () => this.run(true),
      // A press on a row of the comparison applies its threshold and simulates again without a new
      // comparison, so the table stays for trying the other rows.
      thr: (threshold) => {
        this.changeSettings({ threshold });
        void this.run();
      },
      // Toggles between the short list and the full one. With `page` null the press gives 0, the
      // first page. With 0 or a later page it gives null, and the loose comparison doesn't mistake
      // page 0 for null.
      all: () => this.showTradesPage(lastRun?.page == null ? 0 : null),
      trades: (page) => {
        this.showTradesPage(Number(page));
        // Comes after the redraw, so it finds the first trade of the new page and brings the start
        // of the list into view.
        $('.bot-trade', this.root)?.scrollIntoView({ block: 'center' });
      },
    };
  }
}

/** Adds display currencies and chooses the source of the ruble rate, as a user does in the settings. */
import { app } from '../../src/app/app';
import { engine } from '../../src/diary/engine';
import { QZ } from '../../src/foundation/qz';
import { moneySettingsPage } from '../../src/settings/money/page';

function applyCurrencyChange(): void {
  app.save();
  engine.rebuild();
  app.refreshLive();
  void app.refreshFx(true);
  void app.backfillFx(true);
}

const RUBLE_RATE_MODES = { exchangers: 'bestchange', bank: 'cbr' } as const;

/** Chooses the source of the ruble rate. A number is the user's own rate. */
export function setRubleRateSource(source: keyof typeof RUBLE_RATE_MODES | number): void {
  const isManualRate = typeof source === 'number';
  moneySettingsPage.clickHandlers?.['fxmode']?.(
    `RUB|${isManualRate ? 'manual' : RUBLE_RATE_MODES[source]}`,
    {} as HTMLElement,
    {} as MouseEvent,
  );
  if (!isManualRate) return;
  engine.setFiatCfg('RUB', { manual: source });
  void app.saveChange();
  QZ.emit('fx:changed');
}

export function addDisplayCurrency(code: string): void {
  const settings = engine.get()?.settings;
  const chosen = engine.curList();
  if (!settings || chosen.includes(code)) return;
  engine.setFiatCfg(code, { src: engine.fiatCfg(code).src });
  settings.curList = [...chosen, code];
  applyCurrencyChange();
}

/** Whether the app has an exchange rate for each currency of the diary. */
export const hasAllExchangeRates = (): boolean => engine.fiatCodes().every((code) => engine.rate(code));

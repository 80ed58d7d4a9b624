/** The settings page for the display currencies and the sources of their exchange rates. */
import { app } from '../../app/app';
import { settingColumns } from '../../app/kit/setting-rows';
import type { RateKind } from '../../app/rates/fx-errors';
import type { RateSource } from '../../diary/document/currencies';
import { engine } from '../../diary/engine';
import type { FiatConfig } from '../../diary/types';
import { readNum } from '../../forms/fields/fields';
import { T } from '../../foundation/i18n';
import { openLink } from '../../foundation/network/open-link';
import { QZ } from '../../foundation/qz';
import { currency } from '../../market/currency';
import { saveSettings, type SettingsPage } from '../frame/page';
import { getVisibleFiatCodes } from '../frame/summaries';
import { getBankRate, loadFx, refreshRates } from './refresh-rates';
import { askBestCurs, pickBank } from './banks';
import { addCur, renderCurrenciesCard, delCur } from './currencies';
import { openCurrencyHelp } from './help';
import { renderRateCard } from './rate-card';
import './money.css';
import { haptic } from '../../foundation/ui/elements';

/** Creates a click handler for an attribute of the form "<currency>|<action>". */
function ofCurrency<What extends string>(answer: (code: string, what: What) => unknown): (value: string) => unknown {
  return (value) => answer(...(value.split('|') as [string, What]));
}

function countBy(code: string, config: FiatConfig, done?: string): void {
  engine.setFiatCfg(code, config);
  void app.saveChange(done);
  QZ.emit('fx:changed');
}

/** The initial manual rate of the ruble is the rate used so far, because new diaries contain only a placeholder. */
function ownBeginning(code: string): FiatConfig {
  const rate = code === 'RUB' && engine.fiatCfg(code).manual === null && engine.rate(code);
  return rate ? { manual: Number(rate.toFixed(4)) } : {};
}

function chooseSource(code: string, src: RateSource): void {
  haptic();
  if (src === 'bestchange' && !engine.fiatCfg(code).bank) return void pickBank(code);
  countBy(code, { src, ...(src === 'manual' && ownBeginning(code)) });
  if (src !== 'manual') void refreshRates();
}

function openBest(code: string, side: 'buy' | 'sell'): void {
  haptic();
  openLink(currency.bestLink(getBankRate(code), side));
}

export const money: SettingsPage = {
  markup: () =>
    settingColumns(
      [renderCurrenciesCard()],
      getVisibleFiatCodes().map((code, place) => renderRateCard(code, place === 0)),
    ),
  onOpened: () => void askBestCurs(),
  clickHandlers: {
    fxmode: ofCurrency(chooseSource),
    fxbank: pickBank,
    fxload: ofCurrency<RateKind>(loadFx),
    bcgo: ofCurrency(openBest),
    curadd: addCur,
    curdel: delCur,
    dcur(displayCur) {
      haptic();
      saveSettings({ displayCur });
      app.refreshLive();
    },
    help: openCurrencyHelp,
  },
  onFieldEntered(field) {
    const code = field.dataset['fxman'];
    const manual = field instanceof HTMLInputElement ? readNum(field) : null;
    if (code && manual !== null && manual > 0 && Number.isFinite(manual)) countBy(code, { manual }, T('Курс сохранён'));
  },
  redrawEvents: ['fx:changed'],
};

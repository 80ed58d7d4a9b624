/** The settings page for the display currencies and the sources of their exchange rates. */
import { app } from '../../app/app';
import { renderSettingColumns } from '../../app/kit/setting-rows';
import type { RateSourceKind } from '../../app/rates/fx-errors';
import type { RateSource } from '../../diary/document/currencies';
import { engine } from '../../diary/engine';
import type { FiatConfig } from '../../diary/types';
import { readExactNumberOrNaN } from '../../forms/fields/form-fields';
import { T } from '../../foundation/i18n';
import { openLink } from '../../foundation/network/open-link';
import { emit } from '../../foundation/bus';
import { currency } from '../../market/currency';
import { saveSettings, type SettingsPage } from '../frame/page';
import { getNationalDisplayCurrencies } from '../frame/summaries';
import { getExchangerQuote, refreshRateWithToast, refreshRatesAndRedraw } from './refresh-rates';
import { loadExchangerCurrenciesOnce, openExchangeRateBankPicker } from './banks';
import { openAddDisplayCurrencySheet, renderCurrenciesCard, removeDisplayCurrency } from './currencies';
import { openCurrencyHelp } from './help';
import { renderExchangeRateCard } from './rate-card';
import './money.css';
import { vibrate } from '../../foundation/ui/elements';

/** Creates a click handler for an attribute whose value has the form "<currency>|<action>". */
function createCurrencyHandler<What extends string>(
  handle: (currencyCode: string, what: What) => unknown,
): (value: string) => unknown {
  return (value) => handle(...(value.split('|') as [string, What]));
}

function saveCurrencyConfig(currencyCode: string, config: FiatConfig, successText?: string): void {
  engine.setFiatCfg(currencyCode, config);
  void app.saveChange(successText);
  emit('fx:changed');
}

/**
 * Returns the current rate as the ruble's first manual rate. Returns an empty object if the ruble already has a manual
 * rate, and for other currencies.
 */
function getInitialManualRate(currencyCode: string): FiatConfig {
  const rate = currencyCode === 'RUB' && engine.fiatCfg(currencyCode).manual === null && engine.rate(currencyCode);
  return rate ? { manual: Number(rate.toFixed(4)) } : {};
}

function selectRateSource(currencyCode: string, src: RateSource): void {
  vibrate();
  if (src === 'bestchange' && !engine.fiatCfg(currencyCode).bank) return void openExchangeRateBankPicker(currencyCode);
  saveCurrencyConfig(currencyCode, { src, ...(src === 'manual' && getInitialManualRate(currencyCode)) });
  if (src !== 'manual') void refreshRatesAndRedraw();
}

function openExchangerSite(currencyCode: string, side: 'buy' | 'sell'): void {
  vibrate();
  openLink(currency.bestLink(getExchangerQuote(currencyCode), side));
}

export const moneySettingsPage: SettingsPage = {
  renderMarkup: () =>
    renderSettingColumns(
      [renderCurrenciesCard()],
      getNationalDisplayCurrencies().map((currencyCode, place) => renderExchangeRateCard(currencyCode, place === 0)),
    ),
  onOpened: () => void loadExchangerCurrenciesOnce(),
  clickHandlers: {
    fxmode: createCurrencyHandler(selectRateSource),
    fxbank: openExchangeRateBankPicker,
    fxload: createCurrencyHandler<RateSourceKind>(refreshRateWithToast),
    bcgo: createCurrencyHandler(openExchangerSite),
    curadd: openAddDisplayCurrencySheet,
    curdel: removeDisplayCurrency,
    dcur(displayCur) {
      vibrate();
      saveSettings({ displayCur });
      app.refreshLive();
    },
    help: openCurrencyHelp,
  },
  onFieldEntered(field) {
    const currencyCode = field.dataset['fxman'];
    const manual = field instanceof HTMLInputElement ? readExactNumberOrNaN(field) : null;
    if (currencyCode && manual !== null && manual > 0 && Number.isFinite(manual))
      saveCurrencyConfig(currencyCode, { manual }, T('Курс сохранён'));
  },
  redrawEvents: ['fx:changed'],
};

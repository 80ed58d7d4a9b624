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
function ofCurrency<What extends string>(
  handle: (currencyCode: string, what: What) => unknown,
): (value: string) => unknown {
  return (value) => handle(...(value.split('|') as [string, What]));
}

function countBy(currencyCode: string, config: FiatConfig, successText?: string): void {
  engine.setFiatCfg(currencyCode, config);
  void app.saveChange(successText);
  QZ.emit('fx:changed');
}

/** The initial manual rate of the ruble is the rate used so far, because new diaries contain only a placeholder. */
function ownBeginning(currencyCode: string): FiatConfig {
  const rate = currencyCode === 'RUB' && engine.fiatCfg(currencyCode).manual === null && engine.rate(currencyCode);
  return rate ? { manual: Number(rate.toFixed(4)) } : {};
}

function chooseSource(currencyCode: string, src: RateSource): void {
  haptic();
  if (src === 'bestchange' && !engine.fiatCfg(currencyCode).bank) return void pickBank(currencyCode);
  countBy(currencyCode, { src, ...(src === 'manual' && ownBeginning(currencyCode)) });
  if (src !== 'manual') void refreshRates();
}

function openBest(currencyCode: string, side: 'buy' | 'sell'): void {
  haptic();
  openLink(currency.bestLink(getBankRate(currencyCode), side));
}

export const money: SettingsPage = {
  markup: () =>
    settingColumns(
      [renderCurrenciesCard()],
      getVisibleFiatCodes().map((currencyCode, place) => renderRateCard(currencyCode, place === 0)),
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
    const currencyCode = field.dataset['fxman'];
    const manual = field instanceof HTMLInputElement ? readNum(field) : null;
    if (currencyCode && manual !== null && manual > 0 && Number.isFinite(manual))
      countBy(currencyCode, { manual }, T('Курс сохранён'));
  },
  redrawEvents: ['fx:changed'],
};

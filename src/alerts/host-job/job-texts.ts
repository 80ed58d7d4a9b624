/** The texts of the background job's notifications in the current language. The job fills in the placeholders. */
import { i18n, T } from '../../foundation/i18n';
import { getCalendarNames } from '../../foundation/text/month-names';

export function getNotificationTemplates() {
  return {
    price: T('{t}: цена {p} $'),
    assetDay: T('{t}: {c} за день'),
    value: T('Портфель: {v}'),
    pnlDay: T('Портфель {c} за день'),
    summary: T('Итоги дня: {v}'),
    summaryBody: T('За день {p} ({r})'),
    cond: T('Условие: {c}'),
    jump: T('{n}: {c} за {w}'),
    jumpBody: T('Сейчас {v} · было {r}'),
    update: T('Вышла Jovimar {v}'),
    updateBody: T('Нажмите, чтобы скачать и установить'),
    liq: T('{s}: ликвидация {d} на {v}'),
    liqBody: T('{e} · цена {p}'),
    liqMany: T('{s}: {n} ликвидаций на {v}'),
    liqManyBody: T('Крупнейшая: {s} {d} {v} · {e}'),
    liqLongG: T('лонга'),
    liqShortG: T('шорта'),
    liqLong: T('лонг'),
    liqShort: T('шорт'),
    liqAny: T('Рынок'),
    usdB: T('{v} млрд $'),
    usdM: T('{v} млн $'),
    usdK: T('{v} тыс. $'),
    mkDiff: T('Сложность сети пересчитана: {c}'),
    mkDiffBody: T('Новая сложность {v} T · {d}'),
    mln: T('млн $'),
    mkEtfIn: T('Bitcoin-ETF: приток {v} за день'),
    mkEtfOut: T('Bitcoin-ETF: отток {v} за день'),
    mkEtfBody: T('{d} · итог по спотовым фондам США'),
    mon: getCalendarNames('MONTHS_SHORT', i18n.lang),
  };
}

/** The texts of the permanent notification during continuous monitoring. */
export function getMonitoringNotificationTexts() {
  return {
    channel: T('Слежение за рынком'),
    title: T('Jovimar следит за рынком'),
    text: T('Оповещения придут, даже когда приложение закрыто'),
    offline: T('Нет связи с сервером — проверка раз в 15 минут'),
    stop: T('Выключить'),
  };
}

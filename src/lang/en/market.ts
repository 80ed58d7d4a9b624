export default {
  'Искать криптовалюту на {ex}': 'Search for crypto on {ex}',
  'Средняя цена бирж': 'Average exchange price',
  '{ex} не отдаёт данные в вашем регионе — это ограничение самой биржи':
    '{ex} doesn’t serve data in your region — the exchange itself restricts it',
  'Нет доступных сопоставимых котировок': 'No comparable quotes available',
  'История TradingView доступна в приложении Android': 'TradingView history is available in the Android app',
  'График TradingView открыт отдельным окном': 'The TradingView chart is open in its own window',
  'Открыть снова': 'Open again',
  'Для этого графика обновите приложение': 'Update the app to see this chart',
  'Сделки этой пары сейчас недоступны': 'Trades of this pair aren’t available right now',
  'Секунды есть у пар криптовалют к USDT': 'Seconds are available for crypto pairs against USDT',
  'Не хватает места для архива свечей': 'Not enough space for the candle archive',
  'Недоступные источники: {sources}': 'Unavailable sources: {sources}',
};

export default {
  'Средняя цена бирж': 'Exchange average price',
  '{ex} не отдаёт данные в вашем регионе — это ограничение самой биржи':
    "{ex} doesn't serve data in your region — the exchange itself restricts it",
  'Нет доступных сопоставимых котировок': 'No comparable quotes available',
};

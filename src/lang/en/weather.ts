export default {
  'По часам': 'By the clock',
  Вечер: 'Evening',
  Ночь: 'Night',

  'Портфель сильно растёт — солнце и золотой листопад': 'The portfolio is soaring: sunshine and golden leaves',
  'Портфель растёт — выглянуло солнце': 'The portfolio is rising: the sun is out',
  'Боковик — хмурые тучи': 'Sideways: gray clouds',
  'Портфель падает — идёт дождь': 'The portfolio is falling: it rains',
  'Обвал — буря с грозой': 'A crash: wind and thunder',
  'Золотая осень: портфель {p} за день': 'Golden autumn: portfolio {p} for the day',
  'Гроза на рынке: портфель {p} за день': 'A storm on the market: portfolio {p} for the day',

  'Сильный рост — гирлянды и Санта-Клаус с подарками': 'A strong rise: string lights and Santa Claus with gifts',
  'Портфель растёт — гирлянда и солнце или луна': 'The portfolio is rising: string lights under the sun or the moon',
  'Боковик — обычная зима, идёт снег': 'Sideways: an ordinary winter day with snow',
  'Портфель падает — лёд на карточках и сосульки': 'The portfolio is falling: frost on the cards, and icicles',
  'Обвал — снежная буря и белая мгла': 'A crash: a snowstorm and a whiteout',
  'Новогоднее чудо: портфель {p} за день': 'New Year miracle: portfolio {p} for the day',
  'Метель на рынке: портфель {p} за день': 'A blizzard on the market: portfolio {p} for the day',
  'Хо-хо-хо! С наступающим!': 'Ho ho ho! Happy New Year!',
};

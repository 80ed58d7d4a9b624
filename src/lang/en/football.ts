/**
 * Pairs the Russian texts of the football scene with English, tying the portfolio's movement to
 * what happens in the match. The descriptions run from a strong rise through a sideways market to
 * a crash, and each must keep its own events, because the text tells the user what the picture
 * means. In the score line {a} counts the rising assets and {b} the falling ones: 7 and 3 read “7
 * up, 3 down”. The text around {p} adds neither a sign nor a percent mark, so the value has to
 * bring them. Capitals are part of the scoreboard texts themselves.
 */
export default {
  'Портфель сильно растёт — гол, салют и волна на трибунах':
    'The portfolio is soaring: a goal, fireworks and a wave in the stands',
  'Портфель растёт — атака на ворота, трибуны шумят': 'The portfolio is rising: an attack on goal, and the stands roar',
  'Боковик — мяч в центре поля, игра спокойная': 'Sideways: a quiet game in midfield',
  'Портфель падает — дождь, соперник забивает в наши ворота':
    'The portfolio is falling: it rains, and the other side scores',
  'Обвал — ливень, гроза, красная карточка, болельщики уходят':
    'A crash: a downpour, thunder, a red card, and the fans are leaving',
  'Гол! Портфель {p} за день': 'Goal! Portfolio {p} for the day',
  'Красная карточка: портфель {p} за день': 'Red card: portfolio {p} for the day',
  'Растут {a}, падают {b}': '{a} up, {b} down',
  Растут: 'Up',
  Падают: 'Down',
  'ГОЛ СОПЕРНИКА': 'THEY SCORE',
  'ПОРТФЕЛЬ ЗА ДЕНЬ': 'PORTFOLIO TODAY',
  'Матч и рынок': 'The match and the market',
  Болельщики: 'Fans',
  'Трибуны, вспышки камер, флаги и волна на голах': 'The stands, camera flashes, flags and a wave after a goal',
  'Табло на главной': 'Scoreboard on the overview',
  'Сколько активов растёт и сколько падает за день — как счёт матча':
    'How many assets are up for the day and how many are down, as a match score',
  'Время матча': 'Match time',
  'Днём — дневной матч, вечером и ночью — под прожекторами, по часам вашего устройства.':
    'A day match by day, and floodlights in the evening and at night, by your device’s clock.',
  'В светлой теме — дневной матч.': 'The light theme has a day match.',
};

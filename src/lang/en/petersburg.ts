export default {
  'Портфель сильно растёт — алые паруса и салют над Невой':
    'The portfolio is soaring: scarlet sails and fireworks over the Neva',
  'Портфель растёт — над Невой выглянуло солнце': 'The portfolio is rising: the sun is out over the Neva',
  'Боковик — серое питерское небо и чайки': 'Sideways: a gray Petersburg sky and gulls',
  'Портфель падает — морось и туман': 'The portfolio is falling: drizzle and fog',
  'Обвал — Нева выходит из берегов': 'A crash: the Neva bursts its banks',
  'Алые паруса: портфель {p} за день': 'Scarlet sails: portfolio {p} today',
  'Наводнение на рынке: портфель {p} за день. Нева вышла из берегов':
    'A flood on the market: portfolio {p} today. The Neva has burst its banks',
  'Полдень: выстрел пушки с Нарышкина бастиона': 'Noon: the gun fires from the Naryshkin Bastion',
  'С днём рождения, Петербург!': 'Happy birthday, Petersburg!',

  СПБ: 'SPB',
  'НЕ ПАНИКУЙ': 'DON’T PANIC',
  ДЕРЖИСЬ: 'HOLD ON',
  НЕВА: 'NEVA',
  КРИПТА: 'CRYPTO',

  Набережная: 'Embankment',
  Мосты: 'Bridges',
  'Дворцовая площадь': 'Palace Square',
  'Спас на Крови': 'Savior on the Blood',
  'Невский проспект': 'Nevsky Prospect',
  'Двор-колодец': 'Courtyard',
  'Белая ночь': 'White night',
  Обои: 'Wallpaper',
  'Петербург и рынок': 'Petersburg and the market',
  'Свои обои на каждой вкладке': 'A wallpaper for each tab',
  'Набережная, Дворцовая, мосты, Невский, Спас на Крови и двор-колодец':
    'The embankment, Palace Square, the bridges, Nevsky, the Savior on the Blood and a courtyard',
  'Небо — по настоящему солнцу над Петербургом, в июне — белые ночи.':
    'The sky follows the real sun over Petersburg, with white nights in June.',
  'Настроение в обоях': 'Mood in the wallpaper',
  Граффити: 'Graffiti',

  'Люблю тебя, Петра творенье, / Люблю твой строгий, стройный вид':
    'I love you, city Peter made, / I love your stern and graceful air',
  'Одна заря сменить другую / Спешит, дав ночи полчаса':
    'One dawn makes haste to meet another / And leaves the night but half an hour',
  'А. С. Пушкин': 'Alexander Pushkin',
  '«Медный всадник», 1833': 'The Bronze Horseman, 1833',
  'Нет ничего лучше Невского проспекта, / по крайней мере в Петербурге':
    'There is nothing finer than Nevsky Prospect, / in Petersburg at least',
  'Н. В. Гоголь': 'Nikolai Gogol',
  '«Невский проспект», 1835': 'Nevsky Prospect, 1835',
  'Была чудная ночь, такая ночь, которая разве / только и может быть тогда, когда мы молоды':
    'It was a wonderful night, such a night / as can only be when we are young',
  'Ф. М. Достоевский': 'Fyodor Dostoevsky',
  '«Белые ночи», 1848': 'White Nights, 1848',
  'Белой ночью месяц красный / Выплывает в синеве': 'In the white night a red moon / Comes sailing out into the blue',
  'А. А. Блок': 'Alexander Blok',
  '«Белой ночью месяц красный…», 1901': 'In the White Night a Red Moon, 1901',
  'Над желтизной правительственных зданий / Кружилась долго мутная метель':
    'Above the yellow of the halls of state / A murky blizzard whirled for hours',
  'О. Э. Мандельштам': 'Osip Mandelstam',
  '«Петербургские строфы», 1913': 'Petersburg Stanzas, 1913',
};

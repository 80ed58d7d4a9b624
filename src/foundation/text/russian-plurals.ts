/** Russian phrases are written for five of a thing: "{n} активов". Beside one and beside two, the noun has other forms. */

/** As written: the forms beside one and beside two. */
const NOUNS: Readonly<Record<string, { one: string; few: string }>> = {
  дней: { one: 'день', few: 'дня' },
  операций: { one: 'операция', few: 'операции' },
  активов: { one: 'актив', few: 'актива' },
  категорий: { one: 'категория', few: 'категории' },
  ликвидаций: { one: 'ликвидация', few: 'ликвидации' },
  свечей: { one: 'свеча', few: 'свечи' },
  вариантов: { one: 'вариант', few: 'варианта' },
  отзывов: { one: 'отзыв', few: 'отзыва' },
  пересчётов: { one: 'пересчёт', few: 'пересчёта' },
};

/** As written: "от 2 отзывов" is right as it stands. */
const COUNTED = new RegExp(`(?<!(?:из|от|больше) )\\{(\\w+)\\} (${Object.keys(NOUNS).join('|')})(?![а-яё])`, 'g');
const RULES = new Intl.PluralRules('ru');

/** The noun beside this count. A word of another language stays as it is. */
export function getRussianNounForm(count: unknown, noun: string): string {
  const digits = String(count).replace(/\s/g, '');
  const form = /^\d+$/.test(digits) ? RULES.select(Number(digits)) : 'many';
  return form === 'one' || form === 'few' ? (NOUNS[noun]?.[form] ?? noun) : noun;
}

/** The phrase with its nouns as these values need them. */
export function inflectRussianNouns(phrase: string, values: Readonly<Record<string, unknown>>): string {
  return phrase.replace(
    COUNTED,
    (_, name: string, noun: string) => `{${name}} ${getRussianNounForm(values[name], noun)}`,
  );
}

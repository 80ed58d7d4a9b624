/**
 * Russian phrases contain the noun in the form for five things: "{n} активов". This file replaces it by the form that
 * the number needs.
 */

/** Not translated: the forms of each noun beside the numbers one and two. */
const NOUN_FORMS: Readonly<Record<string, { one: string; few: string }>> = {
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

/**
 * Not translated: matches the placeholder of a number with its noun, as in "{n} активов". After "из", "от" and "больше"
 * the noun keeps its form, as in "от 2 отзывов", so such phrases aren't matched.
 */
const COUNTED_NOUN = new RegExp(
  `(?<!(?:из|от|больше) )\\{(\\w+)\\} (${Object.keys(NOUN_FORMS).join('|')})(?![а-яё])`,
  'g',
);
const PLURAL_RULES = new Intl.PluralRules('ru');

/** Returns the form of a Russian noun that fits the number. A noun that isn't in `NOUN_FORMS` is returned unchanged. */
export function getRussianNounForm(count: unknown, noun: string): string {
  const digits = String(count).replace(/\s/g, '');
  const form = /^\d+$/.test(digits) ? PLURAL_RULES.select(Number(digits)) : 'many';
  return form === 'one' || form === 'few' ? (NOUN_FORMS[noun]?.[form] ?? noun) : noun;
}

/**
 * Replaces each noun beside a number by the form that the number needs: "{n} активов" becomes "{n} актива" if `n` is 2.
 */
export function inflectRussianNouns(phrase: string, values: Readonly<Record<string, unknown>>): string {
  return phrase.replace(
    COUNTED_NOUN,
    (_, name: string, noun: string) => `{${name}} ${getRussianNounForm(values[name], noun)}`,
  );
}

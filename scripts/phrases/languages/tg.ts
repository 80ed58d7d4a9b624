import type { Language } from './language';

/** Tajik. */
export const tg: Language = {
  letter: /[а-ъь-яёғӣқӯҳҷ]/i,
  quotes: '«»',
  glossary: {
    Portfolio: 'Портфел',
    Assets: 'Дороиҳо',
    Operations: 'Амалиётҳо',
    Analytics: 'Таҳлил',
    Settings: 'Танзимот',
    Buy: 'Харидан',
    Sell: 'Фурӯхтан',
    Deposit: 'Пуркунӣ',
    Withdrawal: 'Баровардан',
    Alerts: 'Огоҳиҳо',
    'Currency fund': 'Хазинаи асъорӣ',
    Return: 'Даромаднокӣ',
    Cancel: 'Бекор кардан',
    '{c} wallet': 'Ҳамёни {c}',
    'Take {t} out of “{c}”': '{t}-ро аз «{c}» баровардан',
    Voice: 'Овоз',
    Overview: 'Шарҳ',
    Account: 'Ҳисоб',
    Income: 'Даромад',
    Loss: 'Зарар',
    Inflow: 'Воридот',
    Conversion: 'Табдил',
    Reallocation: 'Бозтақсим',
    Adjustment: 'Тасҳеҳ',
    Trade: 'Муомила',
    Fee: 'Комиссия',
    Quotes: 'Нархномаҳо',
    Notifications: 'Огоҳиномаҳо',
    Liquidations: 'Барҳамдиҳиҳо',
    Backup: 'Нусхаи эҳтиётӣ',
    Password: 'Парол',
  },
  exceptions: {
    // Tajik spells these countries as Russian does.
    translated: ['S&P/ASX 200 · Australia', 'S&P/TSX · Canada'],
  },
};

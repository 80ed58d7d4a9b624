/** Why a record or a profile is reported; the words are for `T`. */
export const REPORT_REASONS = [
  ['spam', 'Спам или реклама'],
  ['abuse', 'Оскорбления'],
  ['fraud', 'Мошенничество'],
  ['other', 'Другое'],
] as const;

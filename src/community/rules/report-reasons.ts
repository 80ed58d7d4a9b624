/** The reasons for reporting a post or a profile. The texts are Russian phrases for `T`. */
export const REPORT_REASONS = [
  ['spam', 'Спам или реклама'],
  ['abuse', 'Оскорбления'],
  ['fraud', 'Мошенничество'],
  ['other', 'Другое'],
] as const;

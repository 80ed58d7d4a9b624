/**
 * A portfolio template that the setup offers. All texts are Russian phrases, which are translated when they are shown.
 */
export interface PortfolioTemplate {
  id: string;
  name: string;
  desc: string;
  cats: readonly (readonly [name: string, plan: number, color: string])[];
  /** The planned weight of the cash fund, as a fraction of the portfolio. */
  fund: number;
}

/**
 * The portfolio templates in the order in which the setup offers them. The planned weights of a template add up to 1,
 * except for the last one, which has no plan.
 */
export const PORTFOLIO_TEMPLATES: readonly PortfolioTemplate[] = [
  {
    id: 'crypto',
    name: 'Крипто',
    desc: 'Биткоин, альткоины и запас для покупок',
    cats: [
      ['Биткоин', 0.5, '#F7931A'],
      ['Альткоины', 0.3, '#7B61FF'],
    ],
    fund: 0.2,
  },
  {
    id: 'balanced',
    name: 'Сбалансированный',
    desc: 'Акции, облигации, крипта, золото',
    cats: [
      ['Акции', 0.4, '#2F80FF'],
      ['Облигации', 0.2, '#5AD8A6'],
      ['Крипто', 0.15, '#F7931A'],
      ['Золото', 0.1, '#D4AF37'],
    ],
    fund: 0.15,
  },
  {
    id: 'stocks',
    name: 'Акции и облигации',
    desc: 'Классика фондового рынка',
    cats: [
      ['Акции', 0.6, '#2F80FF'],
      ['Облигации', 0.3, '#5AD8A6'],
    ],
    fund: 0.1,
  },
  { id: 'own', name: 'Свой', desc: 'Только валютный фонд — остальное добавите сами', cats: [], fund: 0 },
];

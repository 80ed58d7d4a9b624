import { $$ } from '../../foundation/ui/elements';

/** One step of the tour, which highlights and explains one element of the app. */
export interface TourStep {
  /** A CSS selector. The first visible element that it matches is highlighted. */
  selector: string;
  /** The title as a Russian phrase, which is translated when it is shown. */
  title: string;
  /** The explanation as a Russian phrase, which is translated when it is shown. */
  text: string;
  /** The explanation for users with a mouse, shown instead of `text`. */
  mouseText?: string;
  isInMenu?: true;
  /**
   * Whether the step is shown only in the installed app. A browser always loads the latest version, so it needs no
   * explanation of updates.
   */
  needsInstalledApp?: true;
}

function getTabSelector(view: string): string {
  return `:is(.tabbar, .side-nav) [data-nav="${view}"]`;
}

/**
 * The steps of the tour in their order. A step is skipped if its element isn't visible, for example the portfolio tab
 * if categories are turned off. For steps in the side menu, this is checked after the tour has opened the menu.
 */
export const TOUR_STEPS: readonly TourStep[] = [
  {
    selector: '.onb',
    title: 'С чего начать',
    text: 'Настройте категории или сразу добавьте актив. Можно восстановить резервную копию.',
  },
  {
    selector: '#kpi-total',
    title: 'Ваш портфель',
    text: 'Общая стоимость и изменение за день по живым котировкам. Нажмите на сумму — сменится валюта (их выбирают в «Настройки» → «Валюта и курс»). Проценты в каждой валюте свои: по курсу каждого дня.',
  },
  {
    selector: '#kpi-ret',
    title: 'Доходность',
    text: 'Доходность за выбранный период — в той же валюте, что и сумма. Пополнения и выводы её не искажают.',
  },
  {
    selector: '#kpi-fund',
    title: 'Карточка на выбор',
    text: 'Здесь валютный фонд — деньги для покупок. Значок справа меняет его на любую категорию.',
  },
  {
    selector: '#ov-chart-card',
    title: 'Динамика портфеля',
    text: 'Свечи от 1 минуты до дня. Двигайте график пальцем, зажмите двумя пальцами — увидите изменение за отрезок.',
    mouseText: 'Свечи от 1 минуты до дня. Двигайте график мышью, а с клавишей Shift увидите изменение за отрезок.',
  },
  {
    selector: '#ov-assets-card',
    title: 'Активы',
    text: 'Сортировка — как во вкладке «Активы». Нажмите на актив: покупка, продажа, стейкинг и график.',
  },
  {
    selector: getTabSelector('operations'),
    title: 'Операции',
    text: 'Покупки, продажи, пополнения и выводы — все в одной сетке. Удерживайте плитку и перетащите её, чтобы поменять порядок. Карточку сделки можно сохранить картинкой.',
  },
  {
    selector: getTabSelector('portfolio'),
    title: 'Портфель',
    text: 'Категории, план распределения и отклонения: что докупить, что сократить.',
  },
  {
    selector: getTabSelector('analytics'),
    title: 'Аналитика',
    text: 'Доходность по дням и месяцам, сравнение с биткоином. У каждого графика свой период и таймфрейм, валюта меняется нажатием на сумму над графиком, воронка — фильтр. У карточек есть «?» с пояснением.',
  },
  {
    selector: '#voice-btn',
    title: 'Ruzer',
    text: 'Новости рынка, сообщество и идеи. Отвечайте на комментарии — ответ покажет, кому он. Нажмите на автора: откроется профиль с рейтингом, статьями и идеями.',
  },
  {
    selector: '.drawer .dr-pf',
    isInMenu: true,
    title: 'Портфели',
    text: 'Можно вести несколько портфелей: у каждого свои активы и операции. Здесь же — переключение и новый портфель.',
  },
  {
    selector: '.drawer [data-menu="alerts"]',
    isInMenu: true,
    title: 'Уведомления',
    text: 'Цели по цене и резкие движения. Включите «Резкие движения моих активов» — придёт уведомление, если ваш актив сильно изменится за час или за сутки.',
  },
  {
    selector: '.drawer [data-menu="update"]',
    isInMenu: true,
    needsInstalledApp: true,
    title: 'Обновление',
    text: 'Здесь видно, вышла ли новая версия, и её можно установить прямо из приложения. После обновления покажем, что нового.',
  },
  {
    selector: '.drawer .dr-acc',
    isInMenu: true,
    title: 'Профиль',
    text: 'Здесь аккаунт, облачная копия данных и ваш профиль в «Ruzer»: имя, фото, рассказ о себе. Изменить профиль можно только здесь.',
  },
  {
    selector: '#menu-btn, #side-menu-btn',
    title: 'Меню',
    text: 'Меню открывается нажатием на значок приложения. Обучение можно пройти снова: «Настройки» → «Портфель» → «Краткое обучение».',
  },
];

function isVisible(element: HTMLElement): boolean {
  const { width, height } = element.getBoundingClientRect();
  return width > 0 && height > 0 && getComputedStyle(element).visibility !== 'hidden';
}

export function findTourTarget(step: TourStep): HTMLElement | undefined {
  return $$(step.selector).find(isVisible);
}

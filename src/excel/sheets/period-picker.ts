import { engine } from '../../diary/engine';
import type { Day } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { html } from '../../foundation/text/markup';
import { readValidPeriod, renderPeriodFields, type PeriodPreset, bindPeriodFields } from './period-fields';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { formatDate } from '../../foundation/time/date-text';
import { getToday, addDays } from '../../foundation/time/days';

/**
 * Lets the user choose a period. Without `from` and `to`, the dialog first shows the period from 30 days ago until
 * today. `onApply` is called only when the user confirms a valid period.
 */
export function openPeriodPicker(
  from: Day | null | undefined,
  to: Day | null | undefined,
  onApply: (from: Day, to: Day) => void,
): void {
  const presets: [PeriodPreset, string][] = [
    ['m0', T('Этот месяц')],
    ['m1', T('Прошлый месяц')],
    ['q', T('3 месяца')],
    ['y', T('Этот год')],
    ['all', T('Всё время')],
  ];
  const fields = renderPeriodFields(presets, null, [from || addDays(getToday(), -30), to || getToday()]);
  const since = T('История доступна с {d}', { d: formatDate(engine.firstDate()) });
  const sheet = openSheet({
    title: T('Период анализа'),
    body: html`<div class="form period-form">${fields}<p class="hint">${since}</p></div>`,
    buttons: [
      {
        text: T('Применить'),
        cls: 'primary',
        icon: 'check',
        onClick: (self) => {
          const days = readValidPeriod(self.body);
          if (!days) return;
          self.close();
          onApply(...days);
        },
      },
    ],
  });
  bindPeriodFields(sheet.body);
}

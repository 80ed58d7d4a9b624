/** The owner's conditions have changed: the frame, the page and the skin follow. */
import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { redrawAll } from '../frame/redraw';
import { renderShell } from '../frame/shell';
import { refreshLive } from '../live/refresh-live';
import { seasonCheck } from '../look/season';
import { applySettings } from '../look/settings';
import { chosenSkin, skin } from '../look/skins';
import { state } from '../state';
import { featureOk, featureSignature } from './gates';
import { go } from './go';
import { shownNow } from './shown-now';
import { sheetOpen } from '../../foundation/ui/sheets/stack';
import { $ } from '../../foundation/ui/elements';
import { toast } from '../../foundation/ui/toasts';

function sayWhy(season: string | null): void {
  const chosen = chosenSkin();
  const name = { n: T(chosen.name) };
  if (season) toast(season, 'ok', 5200);
  else if (skin().id !== chosen.id) toast(T('Тема «{n}» сейчас недоступна — включена «Стандартная»', name), '', 4200);
  else toast(T('Тема «{n}» снова с вами', name), 'ok', 3200);
}

export function followConditions(): void {
  if (!engine.get() || !$('#app')) return;
  const season = seasonCheck();
  if (shownNow.skin !== null && shownNow.skin !== skin().id) {
    applySettings();
    redrawAll();
    refreshLive();
    sayWhy(season);
  } else if (shownNow.features !== featureSignature()) {
    renderShell();
    const { view } = state;
    go(view !== null && featureOk(view) ? view : 'overview', { noHash: true });
  } else if (state.view === 'overview') {
    QZ.cond?.mountBanner($('#ov-banner'));
  } else if (state.view === 'themes' && !sheetOpen()) {
    go('themes', { noHash: true });
  }
  shownNow.noteSkin();
  shownNow.noteFeatures();
}

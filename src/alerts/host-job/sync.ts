/**
 * Sends the rules to the native host's background job and to the server. A browser without a native host does neither.
 */
import { attempt } from '../../app/attempt';
import { saveImmediately } from '../../app/save';
import { engine } from '../../diary/engine';
import { native } from '../../foundation/native';
import { loadSamples, hasLoadedSamples } from '../check/samples';
import { listEnabledRules } from '../rules/list';
import { description } from './job-description';
import { scheduleRulesUpload } from './server-rules';
import { WATCH_OFF_FILE } from './watch';

export function syncServer(): void {
  scheduleRulesUpload(sync);
}

/** Never throws, because it is called with every change of the diary. */
export function sync(): void {
  if (!native.available || !engine.get()) return;
  syncServer();
  attempt('alerts', () => native.sync('syncAlerts', JSON.stringify(description())));
  // The description of the rules contains the ruble's recent rates, which have to be loaded first.
  if (!hasLoadedSamples() && listEnabledRules('jump').some(({ target }) => target === 'fx'))
    void loadSamples().then(sync);
}

export function setWatch(isEnabled: boolean): void {
  const settings = engine.get()?.settings;
  if (settings) settings.alertWatch2 = Boolean(isEnabled);
  if (isEnabled) native.sync('deleteFile', WATCH_OFF_FILE);
  void saveImmediately();
  sync();
}

/**
 * Sends the rules to the native host's background job and to the server. A browser without a native host does neither.
 */
import { runOrLogError } from '../../app/run-or-log-error';
import { saveDiaryNow } from '../../app/save';
import { engine } from '../../diary/engine';
import { changeDeviceSettings } from '../../foundation/device-settings';
import { native } from '../../foundation/native';
import { loadWatchedValueSamples, areWatchedValueSamplesLoaded } from '../check/watched-value-samples';
import { listEnabledRulesOfTypes } from '../rules/rule-list';
import { createBackgroundJobDescription } from './job-description';
import { scheduleRulesUpload } from './server-rules';
import { MONITORING_STOPPED_FILE } from './continuous-monitoring';

/**
 * Uploads the rules to the server after a short delay. If the server accepts a changed list, the background job is
 * updated as well.
 */
export function scheduleServerRulesUpload(): void {
  scheduleRulesUpload(syncAlertRules);
}

/**
 * Sends the rules to the background job and the server. Never throws, because this function is called with every change
 * of the diary.
 */
export function syncAlertRules(): void {
  if (!native.available || !engine.get()) return;
  scheduleServerRulesUpload();
  runOrLogError('alerts', () => native.sync('syncAlerts', JSON.stringify(createBackgroundJobDescription())));
  // The description of the rules contains the ruble's recent rates. If they aren't loaded yet, the rules are sent again
  // afterwards.
  if (!areWatchedValueSamplesLoaded() && listEnabledRulesOfTypes('jump').some(({ target }) => target === 'fx'))
    void loadWatchedValueSamples().then(syncAlertRules);
}

/** Switches continuous monitoring on or off, saves the setting and informs the background job. */
export function setContinuousMonitoring(isEnabled: boolean): void {
  const doc = engine.get();
  if (doc) changeDeviceSettings(doc, { alertWatch2: Boolean(isEnabled) });
  if (isEnabled) native.sync('deleteFile', MONITORING_STOPPED_FILE);
  void saveDiaryNow();
  syncAlertRules();
}

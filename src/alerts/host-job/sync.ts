/** Hands the rules to the host's background job and to the server. A plain browser has neither. */
import { attempt } from '../../app/attempt';
import { saveChange } from '../../app/save';
import { engine } from '../../diary/engine';
import { native } from '../../foundation/native';
import { readSamples, samplesRead } from '../check/samples';
import { switchedOn } from '../rules/list';
import { description } from './description';
import { sendSoon } from './server-rules';
import { WATCH_OFF } from './watch';

export function syncServer(): void {
  sendSoon(sync);
}

/** Never fails: it is a step of every change of the diary. */
export function sync(): void {
  if (!native.available || !engine.get()) return;
  syncServer();
  attempt('alerts', () => native.sync('syncAlerts', JSON.stringify(description())));
  // The ruble's past minutes belong to the description.
  if (!samplesRead() && switchedOn('jump').some(({ target }) => target === 'fx')) void readSamples().then(sync);
}

export function setWatch(on: boolean): void {
  const settings = engine.get()?.settings;
  if (settings) settings.alertWatch2 = Boolean(on);
  if (on) native.sync('deleteFile', WATCH_OFF);
  void saveChange();
  sync();
}

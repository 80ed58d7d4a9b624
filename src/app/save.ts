import { engine } from '../diary/engine';
import { store } from '../foundation/store';
import { toast } from '../foundation/ui/toasts';

/** The app has changed the diary by itself, or remembers how a screen is set: it is written a moment later. */
export function save(): void {
  engine.touch();
  store.save();
}

/**
 * The person has changed the diary: it is written at once. Answers whether it was, as soon as it would outlive a kill,
 * whichever tab this is and wherever the diary lies. Only then is `done` shown as a toast; a failure is told every time,
 * so the caller never tells it. After a failure the change stays in the open diary and goes with the next write.
 *
 * For a change that moves no figure (a setting, an alert). One that does goes through `afterDataChange`, which calls this.
 */
export async function saveImmediately(done?: string): Promise<boolean> {
  save();
  const written = await store.written();
  if (written && done) toast(done, 'ok');
  return written;
}

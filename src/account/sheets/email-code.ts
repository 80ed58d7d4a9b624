import { recordOrEmpty } from '../../foundation/type-guards';
import { getRequestErrorCode, type ServerError } from '../server-error';
import { mailCode } from '../session/sign-in';
import type { FormSheet } from './form-sheet';

/** Asks for a letter with a code to the form's address; `sent` turns the form to the step in which it is typed. */
export function requestEmailCode(
  form: FormSheet,
  purpose: Parameters<typeof mailCode>[1],
  sent: () => void,
): Promise<void> {
  const turn = (seconds?: number): void => {
    sent();
    form.next('code');
    form.countDown(seconds);
  };
  return form.run(async () => {
    try {
      await mailCode(form.value('mail'), purpose);
    } catch (error) {
      const { retryAfter, body } = error as ServerError;
      // Whoever comes back from reading the letter types its code, and needs no other.
      if (recordOrEmpty(body)['sent']) turn(retryAfter);
      else if (getRequestErrorCode(error) === 'too_soon') form.countDown(retryAfter);
      throw error;
    }
    turn();
  });
}

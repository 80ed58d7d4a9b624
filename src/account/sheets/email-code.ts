import { recordOrEmpty } from '../../foundation/type-guards';
import { getRequestErrorCode, type ServerError } from '../server-error';
import { sendEmailCode } from '../session/sign-in';
import type { FormSheet } from './form-sheet';

/**
 * Makes the server send a code to the email address in the form. `onSent` is called if a code was sent now or a short
 * time ago. It must change the form to the step in which the code is entered.
 */
export function requestEmailCode(
  form: FormSheet,
  purpose: Parameters<typeof sendEmailCode>[1],
  onSent: () => void,
): Promise<void> {
  const showCodeStep = (seconds?: number): void => {
    onSent();
    form.showStep('code');
    form.startCodeResendCountdown(seconds);
  };
  return form.run(async () => {
    try {
      await sendEmailCode(form.value('mail'), purpose);
    } catch (error) {
      const { retryAfter, body } = error as ServerError;
      // A code was sent recently. The user can enter that one and needs no other.
      if (recordOrEmpty(body)['sent']) showCodeStep(retryAfter);
      else if (getRequestErrorCode(error) === 'too_soon') form.startCodeResendCountdown(retryAfter);
      throw error;
    }
    showCodeStep();
  });
}

import { codeOf, type ServerError } from '../failure';
import { mailCode } from '../session/sign-in';
import type { Form } from './form';

/** Asks for a letter with a code to the form's address; `sent` turns the form to the step in which it is typed. */
export function askLetter(form: Form, purpose: Parameters<typeof mailCode>[1], sent: () => void): Promise<void> {
  return form.run(async () => {
    try {
      await mailCode(form.value('mail'), purpose);
    } catch (error) {
      // The letter before is still good.
      if (codeOf(error) === 'too_soon') form.countDown((error as ServerError).retryAfter);
      throw error;
    }
    sent();
    form.next('code');
    form.countDown();
  });
}

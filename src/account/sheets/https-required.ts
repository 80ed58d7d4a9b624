import { T } from '../../foundation/i18n';
import { openSheet, type Sheet } from '../../foundation/ui/sheets/sheets';
import { renderIntroParagraph } from './form-parts';

/**
 * Opens a sheet that explains that an account needs https. It is shown instead of the sign-in sheet if the page was
 * opened without https.
 */
export function openHttpsRequiredSheet(): Sheet {
  const text = T(
    'По адресу без https браузер не даёт шифрования, а аккаунту оно нужно. Откройте приложение по https или продолжайте без аккаунта: дневник хранится на этом устройстве.',
  );
  return openSheet({
    title: T('Аккаунт'),
    body: renderIntroParagraph(text),
    buttons: [{ text: T('Закрыть'), cls: 'primary', onClick: ({ close }) => close() }],
  });
}

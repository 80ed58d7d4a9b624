/** The two ways a letter can go: to a mail server, or into a folder. */
import { mkdirSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { createTransport } from 'nodemailer';
import type { Carrier } from './letter';

/** A device waits 15 seconds for most answers. */
const SMTP_LIMITS = { connectionTimeout: 8000, greetingTimeout: 8000, socketTimeout: 12_000 };

export function bySmtp(url: string, from: string): Carrier {
  const transport = createTransport({ url, ...SMTP_LIMITS });
  return async ({ to, subject, text, pictures = [] }) => {
    await transport.sendMail({
      from: { name: 'Jovimar', address: from },
      to: [...to],
      subject,
      text,
      attachments: pictures.map((content, place) => ({ filename: `${place + 1}.jpg`, content })),
    });
  };
}

/** A stranger's text must not steer the owner's terminal. */
function printable(text: string): string {
  return text.replace(/[^\P{Cc}\n\t]/gu, ' ');
}

/** One text file for each letter, named so that the newest sorts last. */
export function intoFolder(folder: string, aloud: boolean): Carrier {
  let count = 0;
  return async ({ to, subject, text, pictures = [] }) => {
    const moment = new Date().toISOString().replaceAll(':', '-');
    const name = join(folder, `${moment}-${String(++count).padStart(6, '0')}`);
    const whole = printable(`To: ${to.join(', ')}\nSubject: ${subject}\n\n${text}\n`);
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    for (const [place, picture] of pictures.entries()) writeFileSync(`${name}-${place + 1}.jpg`, picture);
    writeFileSync(`${name}.new`, whole);
    renameSync(`${name}.new`, `${name}.txt`);
    if (aloud) console.log(`\n${whole}`);
  };
}

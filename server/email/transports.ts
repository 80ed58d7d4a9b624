/** Sends e-mails through a mail server, or stores them in a folder. */
import { mkdirSync, readdirSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { createTransport } from 'nodemailer';
import type { EmailTransport } from './message';

/**
 * The timeouts for the mail server in milliseconds. They are shorter than the 15 seconds for which a device waits for
 * most responses.
 */
const SMTP_LIMITS = { connectionTimeout: 8000, greetingTimeout: 8000, socketTimeout: 12_000 };

/** Throws if the mail server doesn't respond or refuses the password. */
export async function verifyMailServer(url: string): Promise<void> {
  const transport = createTransport({ url, ...SMTP_LIMITS });
  await transport.verify().finally(() => transport.close());
}

export function createSmtpTransport(url: string, from: string, name = 'Jovimar'): EmailTransport {
  const transport = createTransport({ url, ...SMTP_LIMITS });
  return async ({ to, subject, text, pictures = [] }) => {
    await transport.sendMail({
      from: { name, address: from },
      to: [...to],
      subject,
      text,
      attachments: pictures.map((content, place) => ({ filename: `${place + 1}.jpg`, content })),
    });
  };
}

/** The permissions of stored e-mails: only the system user that runs the server can read them. */
const OWNER_ONLY = { mode: 0o600 };
/** How many characters of an e-mail are printed on the console. */
const MAX_PRINTED_CHARACTERS = 1500;
/**
 * The maximum size of the folder in which e-mails are stored. The oldest e-mails are deleted when it is exceeded,
 * because anybody can cause e-mails.
 */
const MAX_FOLDER_BYTES = 500 * 1024 * 1024;
/**
 * Each file in the folder of stored e-mails counts as at least this large, because even a small file takes a block of
 * the disk and time to list.
 */
const MIN_FILE_BYTES = 16 * 1024;

function getCountedBytes(bytes = 0): number {
  return Math.max(MIN_FILE_BYTES, bytes);
}

function deleteOldestEmails(folder: string, maxBytes: number): void {
  let left = maxBytes;
  const fileNames = readdirSync(folder).filter((name) => /\.(txt|jpg)$/.test(name));
  for (const name of fileNames.toSorted().toReversed()) {
    const file = join(folder, name);
    left -= getCountedBytes(statSync(file, { throwIfNoEntry: false })?.size);
    if (left < 0) rmSync(file, { force: true });
  }
}

/** Replaces control characters by spaces, because they could control the terminal. Line breaks and tabs stay. */
function replaceControlCharacters(text: string): string {
  return text.replace(/[^\P{Cc}\n\t]/gu, ' ');
}

/** Stores each e-mail as a text file whose name begins with the time, so the newest sorts last. */
export function createFolderTransport(
  folder: string,
  shouldPrint: boolean,
  maxBytes = MAX_FOLDER_BYTES,
): EmailTransport {
  let count = 0;
  let writtenBytes = Infinity;
  return async ({ to, subject, text, pictures = [] }) => {
    const moment = new Date().toISOString().replaceAll(':', '-');
    const name = join(folder, `${moment}-${String(++count).padStart(6, '0')}`);
    const emailText = replaceControlCharacters(`To: ${to.join(', ')}\nSubject: ${subject}\n\n${text}\n`);
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    for (const [place, picture] of pictures.entries()) writeFileSync(`${name}-${place + 1}.jpg`, picture, OWNER_ONLY);
    writeFileSync(`${name}.new`, emailText, OWNER_ONLY);
    renameSync(`${name}.new`, `${name}.txt`);
    if (shouldPrint)
      console.log(
        `\n${emailText.slice(0, MAX_PRINTED_CHARACTERS)}${emailText.length > MAX_PRINTED_CHARACTERS ? `… (${name}.txt)\n` : ''}`,
      );

    // The folder's size is only checked after e-mails with a tenth of the allowed size were written, because listing
    // all files takes a while.
    writtenBytes += pictures.reduce(
      (sum, picture) => sum + getCountedBytes(picture.length),
      getCountedBytes(emailText.length),
    );
    if (writtenBytes < maxBytes / 10) return;
    deleteOldestEmails(folder, maxBytes);
    writtenBytes = 0;
  };
}

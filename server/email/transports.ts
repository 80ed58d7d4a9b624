/** The two ways a letter can go: to a mail server, or into a folder. */
import { mkdirSync, readdirSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { createTransport } from 'nodemailer';
import type { EmailTransport } from './message';

/** A device waits 15 seconds for most answers. */
const SMTP_LIMITS = { connectionTimeout: 8000, greetingTimeout: 8000, socketTimeout: 12_000 };

/** Fails when the mail server doesn't answer or refuses the password. */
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

/** The owner alone may read them. */
const OWN = { mode: 0o600 };
/** Of a letter, on the console. */
const PRINTED = 1500;
/** The oldest letters go when the folder is larger: anybody can have the server write one. */
const MOST_BYTES = 500 * 1024 * 1024;
/** What the smallest counts for: it takes a block of the disk, and its moment whenever the folder is looked through. */
const LEAST_BYTES = 16 * 1024;

function costOf(bytes = 0): number {
  return Math.max(LEAST_BYTES, bytes);
}

function dropOldest(folder: string, mostBytes: number): void {
  let left = mostBytes;
  const letters = readdirSync(folder).filter((name) => /\.(txt|jpg)$/.test(name));
  for (const name of letters.toSorted().toReversed()) {
    const file = join(folder, name);
    left -= costOf(statSync(file, { throwIfNoEntry: false })?.size);
    if (left < 0) rmSync(file, { force: true });
  }
}

/** A stranger's text must not steer the owner's terminal. */
function printable(text: string): string {
  return text.replace(/[^\P{Cc}\n\t]/gu, ' ');
}

/** One text file for each letter, named so that the newest sorts last. */
export function createFolderTransport(folder: string, aloud: boolean, mostBytes = MOST_BYTES): EmailTransport {
  let count = 0;
  let written = Infinity;
  return async ({ to, subject, text, pictures = [] }) => {
    const moment = new Date().toISOString().replaceAll(':', '-');
    const name = join(folder, `${moment}-${String(++count).padStart(6, '0')}`);
    const whole = printable(`To: ${to.join(', ')}\nSubject: ${subject}\n\n${text}\n`);
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    for (const [place, picture] of pictures.entries()) writeFileSync(`${name}-${place + 1}.jpg`, picture, OWN);
    writeFileSync(`${name}.new`, whole, OWN);
    renameSync(`${name}.new`, `${name}.txt`);
    if (aloud) console.log(`\n${whole.slice(0, PRINTED)}${whole.length > PRINTED ? `… (${name}.txt)\n` : ''}`);

    // Looking through the folder takes a while, so it is done once for every tenth of its size.
    written += pictures.reduce((sum, picture) => sum + costOf(picture.length), costOf(whole.length));
    if (written < mostBytes / 10) return;
    dropOldest(folder, mostBytes);
    written = 0;
  };
}

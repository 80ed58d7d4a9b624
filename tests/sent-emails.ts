/** Reads the e-mails that a server without a mail server has written to its data folder. */
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

export interface SentEmail {
  to: string[];
  subject: string;
  text: string;
}

/** Returns all e-mails, oldest first. */
export function readSentEmails(dataDir: string): SentEmail[] {
  const folder = join(dataDir, 'letters');
  const names = existsSync(folder) ? readdirSync(folder).filter((name) => name.endsWith('.txt')) : [];
  return names.toSorted().map((name) => {
    const whole = readFileSync(join(folder, name), 'utf8');
    const [, to = '', subject = '', text = ''] = /^To: (.*)\nSubject: (.*)\n\n([^]*)$/.exec(whole) ?? [];
    return { to: to.split(', '), subject, text };
  });
}

/** Returns the last code sent to an address. The e-mail exists as soon as the server has responded. */
export function getLastCode(dataDir: string, mail: string): string {
  const own = readSentEmails(dataDir).filter(({ to }) => to.includes(mail.trim().toLowerCase()));
  const code = own.flatMap(({ text }) => /^\d{6}$/m.exec(text) ?? []).at(-1);
  if (!code) throw new Error(`${mail} got no code`);
  return code;
}

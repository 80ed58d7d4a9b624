/** Reads the e-mails of a test server, which writes them into its data folder instead of sending them. */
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

/**
 * Returns the last code that was e-mailed to this address. Tests don't have to wait for the e-mail, because the server
 * writes it before it responds.
 */
export function getLastCode(dataDir: string, mail: string): string {
  const own = readSentEmails(dataDir).filter(({ to }) => to.includes(mail.trim().toLowerCase()));
  const code = own.flatMap(({ text }) => /^\d{6}$/m.exec(text) ?? []).at(-1);
  if (!code) throw new Error(`${mail} got no code`);
  return code;
}

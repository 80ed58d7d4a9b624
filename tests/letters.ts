/** Reads the letters that a server without a mail server left in its data folder. */
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

export interface Letter {
  to: string[];
  subject: string;
  text: string;
}

/** Oldest first. */
export function letters(dataDir: string): Letter[] {
  const folder = join(dataDir, 'letters');
  const names = existsSync(folder) ? readdirSync(folder).filter((name) => name.endsWith('.txt')) : [];
  return names.toSorted().map((name) => {
    const whole = readFileSync(join(folder, name), 'utf8');
    const [, to = '', subject = '', text = ''] = /^To: (.*)\nSubject: (.*)\n\n([^]*)$/.exec(whole) ?? [];
    return { to: to.split(', '), subject, text };
  });
}

/** The code that an address was sent last. It lies there as soon as the server has answered. */
export function lastCode(dataDir: string, mail: string): string {
  const own = letters(dataDir).filter(({ to }) => to.includes(mail.trim().toLowerCase()));
  const code = own.flatMap(({ text }) => /^\d{6}$/m.exec(text) ?? []).at(-1);
  if (!code) throw new Error(`${mail} got no code`);
  return code;
}

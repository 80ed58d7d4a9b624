import { join } from 'node:path';
import { Refusal } from '../requests/refusal';
import type { Settings } from '../settings';
import { bySmtp, intoFolder } from './carriers';
import type { Carrier, Letter, Words } from './letter';

/** Sends the server's letters. Without a mail server they stay on this machine, and no path shows them. */
export class Post {
  private readonly folder: Carrier;
  private readonly carrier: Carrier;
  private readonly team: readonly string[];

  constructor({ dataDir, smtp, admins = [], supportMail, printLetters = false }: Settings) {
    this.folder = intoFolder(join(dataDir, 'letters'), printLetters);
    this.carrier = smtp ? bySmtp(smtp.url, smtp.from, smtp.name) : this.folder;
    this.team = [...new Set(supportMail ? [supportMail, ...admins] : admins)];
  }

  /** For a letter that somebody waits for: refuses when it didn't go. */
  async send(to: string, words: Words): Promise<void> {
    if (await this.carry(this.carrier, { ...words, to: [to] })) return;
    throw new Refusal(502, 'mail_failed', 'The letter could not be sent');
  }

  /** For a letter that holds nothing up. */
  notify(to: string, words: Words): void {
    void this.carry(this.carrier, { ...words, to: [to] });
  }

  /** Never fails; answers whether it went. A server without admins puts it into the folder. */
  toAdmins(letter: Omit<Letter, 'to'>): Promise<boolean> {
    return this.carry(this.team.length > 0 ? this.carrier : this.folder, { ...letter, to: this.team });
  }

  private async carry(carrier: Carrier, letter: Letter): Promise<boolean> {
    try {
      await carrier(letter);
      return true;
    } catch (error) {
      console.error(`A letter didn't go: ${(error as Error).message}`);
      return false;
    }
  }
}

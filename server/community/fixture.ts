/** Starts a test server and creates its administrator and users, for tests of the community and the library. */
import { readSentEmails } from '../../tests/sent-emails';
import { startTestServer } from '../accounts/fixture';
import { runAdminCommand } from '../admin/commands';
import type { Settings } from '../settings';

const ADMIN = 'admin@mail.example';

/** Returns a JPEG of this width and height in base64. It contains no image data. */
export function createTestJpeg(w = 40, h = 30): string {
  const bytes = Buffer.from('ffd8ffe000040000ffc00011080000000003012200021101031101ffd9', 'hex');
  bytes.writeUInt16BE(h, 13);
  bytes.writeUInt16BE(w, 15);
  return bytes.toString('base64');
}

export const getIds = (page: { items: { id: string }[] }): string[] => page.items.map(({ id }) => id);

export async function startCommunityServer(settings: Partial<Settings> = {}) {
  const server = await startTestServer({ admins: [ADMIN], unlimited: true, ...settings });

  async function member(nick?: string, mail?: string) {
    const account = await server.newAccount(mail);
    const device = server.as(account);
    if (nick) await device.put('/profile', { nick });
    return {
      ...account,
      ...device,
      id: account.user.id,
      /** Publishes a post. Returns the server's response and the path of the post. */
      write: async (text: string, fields: object = {}, feed = 'community') => {
        const post = await device.post(`/voice/${feed}`, { title: '', text, symbols: [], ...fields });
        return { ...post, path: `/voice/${feed}/${post.id}` };
      },
      rating: async (): Promise<number> => (await device.get('/profile')).stats.rating,
    };
  }

  return {
    ...server,
    member,
    editor: () => member('Editor', ADMIN),
    /** Requests a file as a browser does: without a session, and without expecting JSON. */
    file: (url: string, headers = {}) => server.app.inject({ url, headers }),
    /** Runs a command of `npm run admin`, such as "ban Anna 7", and returns its output. */
    command: (line: string) => runAdminCommand({ dataDir: server.dataDir, simulated: true }, line.split(' ')),
    toAdmins: () =>
      readSentEmails(server.dataDir).filter(({ to, subject }) => to.includes(ADMIN) && subject.startsWith('Jovimar')),
  };
}

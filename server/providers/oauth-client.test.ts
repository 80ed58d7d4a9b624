/*
 * These tests run sign-ins over HTTP between a test server and a simulated OAuth provider on the
 * same machine. `serverWithProviders` points the chosen providers to the simulated one, `confirm`
 * plays the user's browser, and `confirmed` joins `begin` and `confirm` into the proof that
 * `finish` and `register` expect. All tests share one simulated provider, so they change its
 * behaviour with listeners that fire once.
 */
import { OAuth2Server } from 'oauth2-mock-server';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { MINUTE } from '../../src/foundation/time/durations';
import { createRandomKeys } from '../../tests/test-accounts';
import { enableTwoFactorAuth, advanceTime, type TestServer, startTestServer } from '../accounts/fixture';

const MAIL = 'ida@mail.example';
/**
 * The capital letter is deliberate: the tests expect the address back as `MAIL`, which shows that
 * it is normalized before accounts are looked up.
 */
const VERIFIED = { email: 'Ida@mail.example', email_verified: true };

const provider = new OAuth2Server();
beforeAll(async () => {
  // The provider needs a key to sign its tokens. Port 0 lets the system choose a free port, which
  // `serverWithProviders` reads later.
  await provider.issuer.keys.generate('ES256');
  await provider.start(0, '127.0.0.1');
});
afterAll(() => provider.stop());

/**
 * Only the URLs are replaced. The scopes, the way to send the access token, the mail field and the
 * provider's own domains stay those of the real provider, so the tests exercise them.
 */
function serverWithProviders(ids = ['google', 'yandex']) {
  const base = `http://127.0.0.1:${provider.address().port}`;
  const addresses = { authorize: `${base}/authorize`, token: `${base}/token`, profile: `${base}/userinfo` };
  const registration = { clientId: 'jovimar', clientSecret: 'secret', addresses };
  return startTestServer({ providers: Object.fromEntries(ids.map((id) => [id, registration])) });
}

/**
 * Signs in at the simulated provider as the user with this profile, and follows the redirect back to the server, as a
 * browser does. Returns the URL of the server's page (`back`), the code that this page shows (`code`, empty if there is
 * none), and how the server requested the profile (`asked`).
 */
async function confirm(url: string, profile: object) {
  // A sign-in that fails before the profile is requested leaves its listener behind. Without this
  // line, that listener would also fire here and mix its profile into this one.
  provider.service.removeAllListeners('beforeUserinfo');
  let asked = '';
  provider.service.once('beforeUserinfo', (answer, { url: path, headers }) => {
    // Without an Authorization header the text ends with a space. The pattern for `mailru` below
    // relies on that.
    asked = `${path} ${headers.authorization ?? ''}`;
    Object.assign(answer.body, profile);
  });
  // `fetch` follows the redirect from the provider to the server's return path, so `page.url` is
  // the address with the code and the state.
  const page = await fetch(url);
  // The page shows the digits in two groups, so `1234 5678` becomes `12345678`.
  return {
    asked,
    back: page.url,
    code:
      /<output>(\d{4}) (\d{4})/
        .exec(await page.text())
        ?.slice(1)
        .join('') ?? '',
  };
}

/**
 * After a failure the code is empty, but the result can still be sent to `finish`: the server
 * reports a stored failure before it compares the digits.
 */
async function confirmed(server: TestServer, profile: object = VERIFIED, id = 'google') {
  const { flow, secret, url } = await server.post('/auth/oauth/begin', { provider: id });
  return { flow, secret, code: (await confirm(url, profile)).code };
}

/**
 * Silences the error that the server logs when a provider confirms no sign-in, until the current
 * test ends.
 */
function quietly(): void {
  const complaint = vi.spyOn(console, 'error').mockImplementation(() => {});
  onTestFinished(() => complaint.mockRestore());
}

test('an address that the provider has confirmed can create an account, and sign in to it from then on', async () => {
  quietly();
  const server = await serverWithProviders();
  expect((await server.get('/health')).features.oauth).toEqual({ google: true, yandex: true, mailru: false });
  expect((await server.post('/auth/oauth/begin', { provider: 'mailru' })).code).toBe('oauth_off');

  const { flow, secret, url } = await server.post('/auth/oauth/begin', { provider: 'google' });
  const keys = createRandomKeys();
  // Before the user has returned from the provider there are no digits to compare, so even made-up
  // ones give `pending` and don't count as an attempt.
  expect(await server.post('/auth/oauth/finish', { flow, secret, code: '12345678' })).toMatchObject({ pending: true });
  expect((await server.post('/auth/oauth/register', { flow, secret, code: '', ...keys })).code).toBe('expired');
  const { code, back } = await confirm(url, VERIFIED);
  // Opens the return page again for the same flow, now with a refusal. This page shows no digits,
  // but the earlier success must survive, as the requests with `proof` below show.
  expect(await (await fetch(back.replace(/code=[^&]*/, 'error=access_denied'))).text()).not.toContain('<output>');

  const proof = { flow, secret, code };
  expect(await server.post('/auth/oauth/finish', proof)).toMatchObject({ code: 'no_account', email: MAIL });
  const { user } = await server.post('/auth/oauth/register', { ...proof, ...keys });
  // Registering has deleted the flow, so its proof can't be used a second time.
  expect((await server.post('/auth/oauth/finish', proof)).code).toBe('expired');
  const session = await server.post('/auth/oauth/finish', await confirmed(server));
  expect(session).toMatchObject({ user, dataKey: keys.dataKey, e2e: false });
  // The device is trusted now, so signing in with the password needs no code. The app does that when the user has
  // forgotten the PIN.
  const byPassword = { email: MAIL, authKey: keys.authKey, deviceKey: session.deviceKey };
  expect(await server.post('/auth/login', byPassword)).toHaveProperty('token');
});

test('the authenticator’s code is still needed, and an account with end-to-end encryption returns only its encrypted key', async () => {
  const server = await serverWithProviders();
  const ida = await server.newAccount(MAIL);
  await server.as(ida).post('/account/e2e', { on: true, authKey: ida.authKey });
  const { next } = await enableTwoFactorAuth(server, ida);
  const proof = await confirmed(server);
  // Being asked for the authenticator's code doesn't end the flow, so the same proof works below
  // once `totp` is added.
  expect(await server.post('/auth/oauth/finish', proof)).toEqual({ status: 200, totpRequired: true });
  const body = { ...proof, totp: next() };
  const session = await server.post('/auth/oauth/finish', body);
  expect(session).toMatchObject({ e2e: true, keyPw: expect.any(String) });
  expect(session).not.toHaveProperty('dataKey');
  // The device may repeat its request because the response was lost.
  expect(await server.post('/auth/oauth/finish', body)).toEqual(session);
  // A new authenticator code makes this a different request and not a repetition, so it meets the
  // deleted flow.
  expect((await server.post('/auth/oauth/finish', { ...proof, totp: next() })).code).toBe('expired');
});

test('an account that waits for its deletion comes back only on its person’s word, and only if the copy opens', async () => {
  const server = await serverWithProviders();
  const ida = await server.newAccount(MAIL);
  const { authKey } = ida;
  const remove = async (who: { token: string }) => server.as(who).post('/account/delete', { authKey });
  const { deleteAt } = await remove(ida);
  const proof = await confirmed(server);
  const finish = (more = {}) => server.post('/auth/oauth/finish', { ...proof, ...more });
  // Without `restore` the server only reports the planned deletion. The flow stays, so the next
  // call can use the same proof.
  expect(await finish()).toMatchObject({ deleting: true, deleteAt });
  const back = await finish({ restore: true });
  expect(back).toMatchObject({ restored: true, dataKey: ida.key });

  await server.as(back).post('/account/e2e', { on: true, authKey });
  await remove(back);
  // The restored sign-in has used up the first proof. `finish` reads `proof` at each call, so
  // overwriting its fields is enough to switch to the new flow.
  Object.assign(proof, await confirmed(server));
  expect(await finish({ restore: true })).toMatchObject({ passwordRequired: true, mail: MAIL });
  // One flow goes through a missing key, a wrong key and a request without `restore`, and still
  // succeeds at the end. None of these answers may delete it or count as wrong digits.
  expect((await finish({ restore: true, authKey: createRandomKeys().authKey })).code).toBe('bad_password');
  expect(await finish()).toMatchObject({ deleting: true });
  expect(await finish({ restore: true, authKey })).toMatchObject({ restored: true, e2e: true });
});

// An explicit `email_verified` decides. Without it, the address must be in one of the provider's
// own domains: `mail.example` belongs to none of them, while `yandex.ru` is Yandex's own. Google
// has no such domains in the list, so its profiles always need the field.
test('only an address that the provider has verified counts', async () => {
  const server = await serverWithProviders(['google', 'yandex', 'mailru']);
  await server.newAccount(MAIL);
  for (const [id, profile, code] of [
    ['google', { email: MAIL, email_verified: false }, 'no_email'],
    ['google', { email: MAIL }, 'no_email'],
    ['google', { email_verified: true }, 'no_email'],
    ['yandex', { default_email: MAIL }, 'no_email'],
    ['mailru', { email: MAIL }, 'no_email'],
    ['yandex', { default_email: 'ida@yandex.ru' }, 'no_account'],
  ] as const) {
    // `no_account` means success here: the address was accepted, and only the search for its
    // account failed.
    expect((await server.post('/auth/oauth/finish', await confirmed(server, profile, id))).code).toBe(code);
  }
});

// The patterns cover the path and the Authorization header together. Google gets the token with
// `Bearer`, Yandex with `OAuth`, and Mail.ru in the query without a header, hence the space at the
// end.
test.each([
  ['google', VERIFIED, /^\/userinfo Bearer \S+$/],
  ['yandex', { default_email: 'ida@ya.ru' }, /^\/userinfo OAuth \S+$/],
  ['mailru', { email: 'ida@bk.ru' }, /^\/userinfo\?access_token=\S+ $/],
])('%s is asked for the address in its own way', async (id, profile, form) => {
  const server = await serverWithProviders([id]);
  const { flow, secret, url } = await server.post('/auth/oauth/begin', { provider: id });
  const { code, asked } = await confirm(url, profile);
  expect(asked).toMatch(form);
  expect(await server.post('/auth/oauth/register', { flow, secret, code, ...createRandomKeys() })).toHaveProperty(
    'token',
  );
});

test('a refusal by the user is told from a failure of the provider', async () => {
  quietly();
  const server = await serverWithProviders();
  // Imitates a user who refuses: the redirect back carries an error instead of a code, so the
  // server never asks for a token.
  provider.service.once('beforeAuthorizeRedirect', ({ url }) => {
    url.searchParams.delete('code');
    url.searchParams.set('error', 'access_denied');
  });
  expect((await server.post('/auth/oauth/finish', await confirmed(server))).code).toBe('oauth_denied');
  // Here the redirect brings a code, but the provider rejects its exchange for a token. The server
  // must blame the provider and not the user.
  provider.service.once('beforeResponse', (answer) => {
    Object.assign(answer, { statusCode: 400, body: { error: 'invalid_grant' } });
  });
  expect((await server.post('/auth/oauth/finish', await confirmed(server))).code).toBe('oauth_provider');
});

test('finishing needs both the secret and the digits, within five attempts and fifteen minutes', async () => {
  const server = await serverWithProviders();
  await server.newAccount(MAIL);
  const finish = async (proof: object) => (await server.post('/auth/oauth/finish', proof)).code;
  // Both flows begin before the clock moves: one is for the limit of attempts, the other for the
  // limit of time.
  const [guessed, late] = [await confirmed(server), await confirmed(server)];
  // A wrong secret doesn't count as an attempt, since five wrong codes are still possible
  // afterwards. It gives the same answer as an expired flow.
  expect(await finish({ ...guessed, secret: late.secret })).toBe('expired');
  for (let i = 0; i < 5; i++) expect(await finish({ ...guessed, code: '' })).toBe('wrong_code');
  // The digits are right this time, but the fifth wrong code has closed the flow.
  expect(await finish(guessed)).toBe('expired');
  // A flow must be younger than fifteen minutes, so it has already expired at exactly that age.
  advanceTime(15 * MINUTE);
  expect(await finish(late)).toBe('expired');
});

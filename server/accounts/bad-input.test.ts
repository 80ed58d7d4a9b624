import { expect, test } from 'vitest';
import { createRandomKeys } from '../../tests/test-accounts';
import { createNewPasswordFields, startTestServer } from './fixture';

/** The paths that need no session, with the fields that each of them reads. */
const OPEN = {
  'POST /auth/mail/code': 'email purpose',
  'POST /auth/prelogin': 'email login',
  'POST /auth/register': 'email code authKey salt iter keyPw dataKey device',
  'POST /auth/login': 'email login authKey device deviceKey code totp restore',
  'POST /auth/reset/key': 'email code totp',
  'POST /auth/reset': 'email code totp newAuthKey newSalt newIter keyPw device',
  'POST /auth/oauth/begin': 'provider',
  'POST /auth/oauth/finish': 'flow secret code totp device',
  'POST /auth/oauth/register': 'flow secret code authKey salt iter keyPw dataKey device',
  'POST /auth/signout': 'all deviceKey',
  'POST /support/tickets': 'clientId createdAt topic title text contact diagnostics images',
};
const CLOSED = {
  'POST /auth/password': 'authKey newAuthKey newSalt newIter keyPw',
  'POST /account/mail': 'email code authKey',
  'POST /account/delete': 'authKey',
  'POST /account/e2e': 'on authKey dataKey',
  'POST /account/2fa/setup': 'authKey',
  'POST /account/2fa/enable': 'code',
  'POST /account/2fa/disable': 'code',
  'POST /account/sessions/end': 'id others deviceKey',
  'PUT /account/sessions/ttl': 'days',
  'PUT /sync/backup': 'data baseRev',
  'PUT /alerts': 'rules',
};
const READ =
  '/me /account/sessions /account/security /account/telegram /sync/backup /sync/versions /sync/events /alerts/events';

const ODD = [
  undefined,
  null,
  true,
  -1,
  0.5,
  1e308,
  '',
  '\0',
  '\ud800',
  'constructor',
  'я'.repeat(5000),
  [],
  [null],
  {},
];
const BODIES = ['', 'null', '[]', '"text"', '{', '{"__proto__":{"a":1}}'];

function goodFields(email: string, authKey: string) {
  const words = { code: '123456', flow: 'f', secret: 's', text: 'Hello', data: 'AAAA' };
  const choices = { purpose: 'reset', provider: 'google', on: false, days: 7, baseRev: 0, rules: [] };
  return { ...createRandomKeys(), ...createNewPasswordFields(), ...words, ...choices, email, authKey };
}

test('bad input gets a code, never a 500', async () => {
  const server = await startTestServer({ unlimited: true });
  const faults: string[] = [];
  for (const [route, fields] of Object.entries({ ...OPEN, ...CLOSED })) {
    const [method, path] = route.split(' ') as ['POST' | 'PUT', string];
    const { token, user, authKey } = await server.newAccount();
    const good = goodFields(user.mail, authKey);
    const spoiled = fields.split(' ').flatMap((field) => ODD.map((odd) => ({ [field]: odd })));
    const bodies = spoiled.map((odd, place) => JSON.stringify({ ...good, clientId: `m${place}`, ...odd }));
    for (const payload of [...BODIES, ...bodies]) {
      const headers = { authorization: `Bearer ${token}`, 'content-type': 'application/json' };
      const { statusCode, json } = await server.app.inject({ method, url: `/v1${path}`, headers, payload });
      if (statusCode >= 500 || (statusCode >= 400 && !json().code)) faults.push(`${route} ${payload.slice(0, 900)}`);
    }
    const bare = await server.app.inject({ method, url: `/v1${path}`, headers: { authorization: `Bearer ${token}` } });
    if (bare.statusCode >= 500) faults.push(`${route} without a body`);
  }
  expect(faults).toEqual([]);
});

test('no account data is returned for an invalid token', async () => {
  const server = await startTestServer();
  const { user, authKey } = await server.newAccount();
  const nobody = server.as({ token: 'dead' });
  const asked = Object.keys(CLOSED).map((route) => {
    const [method, path = ''] = route.split(' ');
    return (method === 'PUT' ? nobody.put : nobody.post)(path, goodFields(user.mail, authKey));
  });
  for (const answer of await Promise.all([...asked, ...READ.split(' ').map((path) => nobody.get(path))])) {
    expect(answer).toMatchObject({ status: 401, code: 'unauthorized' });
  }
});

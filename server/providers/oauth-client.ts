/** The OAuth providers that can confirm a user's e-mail address. */
import { CodeChallengeMethod, OAuth2Client } from 'arctic';
import { isEmailAddress, normalizeEmailAddress } from '../email/address';
import { withTimeout } from '../../src/foundation/time/waiting';

export const OAUTH_PROVIDER_IDS = ['google', 'yandex', 'mailru'] as const;
export type OAuthProviderId = (typeof OAUTH_PROVIDER_IDS)[number];

interface ProviderUrls {
  authorize: string;
  token: string;
  profile: string;
}

/** The credentials that the server's owner received when registering the server with the provider. */
export interface OAuthClientCredentials {
  clientId: string;
  clientSecret: string;
  /** Replaces the provider's URLs in tests. */
  addresses?: ProviderUrls;
}

export type OAuthCredentialsByProvider = Partial<Record<OAuthProviderId, OAuthClientCredentials>>;

interface Provider extends ProviderUrls {
  scopes: string[];
  /**
   * How the access token is sent in the request for the user's profile: in the Authorization header, with this scheme,
   * or as a query parameter.
   */
  scheme: 'Bearer' | 'OAuth' | 'query';
  mailField: string;
  /**
   * The domains of the provider's own mailboxes. An e-mail address in any other domain is accepted only if the user's
   * profile says that the address is verified.
   */
  domains: string[];
}

const PROVIDERS: Record<OAuthProviderId, Provider> = {
  google: {
    authorize: 'https://accounts.google.com/o/oauth2/v2/auth',
    token: 'https://oauth2.googleapis.com/token',
    profile: 'https://openidconnect.googleapis.com/v1/userinfo',
    scopes: ['openid', 'email'],
    scheme: 'Bearer',
    mailField: 'email',
    domains: [],
  },
  yandex: {
    authorize: 'https://oauth.yandex.ru/authorize',
    token: 'https://oauth.yandex.ru/token',
    profile: 'https://login.yandex.ru/info?format=json',
    scopes: ['login:email'],
    scheme: 'OAuth',
    mailField: 'default_email',
    domains: ['yandex.ru', 'ya.ru', 'yandex.com', 'yandex.by', 'yandex.kz'],
  },
  mailru: {
    authorize: 'https://oauth.mail.ru/login',
    token: 'https://oauth.mail.ru/token',
    profile: 'https://oauth.mail.ru/userinfo',
    scopes: ['userinfo'],
    scheme: 'query',
    mailField: 'email',
    domains: ['mail.ru', 'inbox.ru', 'list.ru', 'bk.ru', 'internet.ru'],
  },
};

const TIMEOUT_MS = 15_000;

export function getOfferedOAuthProviders({
  providers = {},
}: {
  providers?: OAuthCredentialsByProvider;
}): Record<string, boolean> {
  return Object.fromEntries(OAUTH_PROVIDER_IDS.map((id) => [id, id in providers]));
}

export class OAuthClient {
  private readonly provider: Provider;
  private readonly client: OAuth2Client;

  constructor(id: OAuthProviderId, { clientId, clientSecret, addresses }: OAuthClientCredentials, redirectUrl: string) {
    this.provider = { ...PROVIDERS[id], ...addresses };
    this.client = new OAuth2Client(clientId, clientSecret, redirectUrl);
  }

  /** Returns the URL of the provider's page on which the user confirms the sign-in. */
  createAuthorizationUrl(state: string, verifier: string): string {
    const { authorize, scopes } = this.provider;
    return this.client.createAuthorizationURLWithPKCE(authorize, state, CodeChallengeMethod.S256, verifier, scopes)
      .href;
  }

  /**
   * Returns the user's verified e-mail address; null if there is none. Throws if the provider doesn't respond or
   * doesn't accept the code.
   */
  async fetchVerifiedEmail(code: string, verifier: string): Promise<string | null> {
    const profile = await withTimeout(this.fetchProfile(code, verifier), TIMEOUT_MS);
    const profileMail = profile[this.provider.mailField];
    const mail = typeof profileMail === 'string' ? normalizeEmailAddress(profileMail) : '';
    const isVerified = profile['email_verified'] ?? this.provider.domains.includes(mail.split('@')[1] ?? '');
    return isVerified === true && isEmailAddress(mail) ? mail : null;
  }

  private async fetchProfile(code: string, verifier: string): Promise<Record<string, unknown>> {
    const { token, profile, scheme } = this.provider;
    const accessToken = (await this.client.validateAuthorizationCode(token, code, verifier)).accessToken();
    const url = new URL(profile);
    if (scheme === 'query') url.searchParams.set('access_token', accessToken);
    const response = await fetch(url, {
      headers: scheme === 'query' ? {} : { authorization: `${scheme} ${accessToken}` },
    });
    if (!response.ok) throw new Error(`HTTP ${response.status}`);
    return (await response.json()) as Record<string, unknown>;
  }
}

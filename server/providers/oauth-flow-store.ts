/**
 * The running sign-ins with OAuth providers. Completing one needs the secret of the device that began it and the digits
 * that the browser has shown after the confirmation. So nobody can be tricked into signing in somebody else with a
 * link.
 */
import { MINUTE } from '../../src/foundation/time/durations';
import type { ClientInfo } from '../requests/kit/client-info';
import { HttpError } from '../requests/kit/http-error';
import { hashSecret, createRandomToken, areSecretsEqual } from '../secrets';
import type { OAuthProviderId } from './oauth-client';

const FLOW_LIFETIME_MS = 15 * MINUTE;
const MAX_ATTEMPTS = 5;
const MAX_FLOWS = 20_000;

export type OAuthFailureCode = 'oauth_denied' | 'oauth_provider' | 'no_email';
export type OAuthOutcome = { mail: string; digits: string } | { failure: OAuthFailureCode };

export interface OAuthFlow {
  /** The id of this sign-in. The provider receives it as `state`, and adds it to the URL to which the user returns. */
  id: string;
  provider: OAuthProviderId;
  secretHash: string;
  verifier: string;
  clientInfo: ClientInfo;
  at: number;
  attempts: number;
  /** The result of the sign-in at the provider. Missing until the user returns from there. */
  outcome?: OAuthOutcome;
}

export class OAuthFlowStore {
  private readonly flows = new Map<string, OAuthFlow>();

  start(provider: OAuthProviderId, clientInfo: ClientInfo): { flow: OAuthFlow; secret: string } {
    for (const id of this.flows.keys()) {
      if (this.find(id) && this.flows.size < MAX_FLOWS) break;
      this.flows.delete(id);
    }
    const [id, secret, verifier] = [createRandomToken(18), createRandomToken(), createRandomToken()];
    const flow = {
      id,
      provider,
      secretHash: hashSecret(secret),
      verifier,
      clientInfo,
      at: Date.now(),
      attempts: 0,
    };
    this.flows.set(id, flow);
    return { flow, secret };
  }

  find(id: string): OAuthFlow | undefined {
    const flow = this.flows.get(id);
    return flow && Date.now() - flow.at < FLOW_LIFETIME_MS && flow.attempts < MAX_ATTEMPTS ? flow : undefined;
  }

  /**
   * Returns the e-mail address that the provider has confirmed; null while the user hasn't confirmed the sign-in.
   * Throws if the sign-in has expired or failed, or if the secret or the digits are wrong.
   */
  checkConfirmation(proof: {
    flow: string;
    secret: string;
    code: string;
  }): { mail: string; provider: OAuthProviderId } | null {
    const flow = this.find(proof.flow);
    if (!flow || !areSecretsEqual(flow.secretHash, hashSecret(proof.secret)))
      throw new HttpError(403, 'expired', 'Begin again');
    const { outcome, provider } = flow;
    if (!outcome) return null;
    if ('failure' in outcome) throw new HttpError(403, outcome.failure, 'The provider did not confirm an address');
    if (areSecretsEqual(outcome.digits, proof.code)) return { mail: outcome.mail, provider };
    flow.attempts++;
    throw new HttpError(403, 'wrong_code', 'The code is wrong');
  }

  delete(id: string): void {
    this.flows.delete(id);
  }
}

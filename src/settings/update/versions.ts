/** The order of versions, and what a build is. */
import { isRecord } from '../../foundation/type-guards';

export interface UpdateBuild {
  version: string;
  /** The whole number of the build; 0 when unknown, as the size. */
  code: number;
  url: string;
  size: number;
  /** 64 hexadecimal digits, or empty. */
  sha256: string;
  /** When it came out; only its day is read. */
  at: string | null;
}

function partsOf(version: string): number[] {
  return version.split(/[.-]/).map((part) => Number(/^\d+/.exec(part)?.[0] ?? 0));
}

/** Part by part as whole numbers: 1 when the first is later, −1 when it is earlier. */
export function cmp(a: string, b: string): number {
  const [left, right] = [partsOf(a), partsOf(b)];
  for (let i = 0; i < Math.max(left.length, right.length); i++) {
    const step = Math.sign((left[i] ?? 0) - (right[i] ?? 0));
    if (step !== 0) return step;
  }
  return 0;
}

type Numbered = Pick<UpdateBuild, 'version' | 'code'>;

/** Numbers of builds decide where both have one. A page without a real version is offered nothing. */
export function isNewerBuild(build: Numbered | null | undefined, own: Numbered): boolean {
  if (!build?.version) return false;
  if (own.code > 0 && build.code > 0) return build.code > own.code;
  return /^\d+(?:\.\d+)*$/.test(own.version) && cmp(build.version, own.version) === 1;
}

function linkOf(given: unknown): URL | null {
  return typeof given === 'string' && URL.canParse(given) ? new URL(given) : null;
}

/** Whether the link leads to the Windows installer; null for what is no link. */
export function isInstallerLink(link: unknown): boolean | null {
  return linkOf(link)?.pathname.toLowerCase().endsWith('.exe') ?? null;
}

function whole(value: unknown): number {
  return typeof value === 'number' && value > 0 ? Math.floor(value) : 0;
}

/** From the server's answer or from the device's record. A user name in a link only serves to disguise its host. */
export function parseBuild(given: unknown): UpdateBuild | null {
  if (!isRecord(given)) return null;
  const { version, code, url, size, sha256, at } = given;
  const link = linkOf(url);
  const named = (typeof version === 'string' || typeof version === 'number') && Boolean(version);
  if (!named || link?.protocol !== 'https:' || link.username || link.password) return null;
  return {
    version: String(version),
    code: whole(code),
    url: link.href,
    size: whole(size),
    sha256: typeof sha256 === 'string' && /^[\da-f]{64}$/i.test(sha256) ? sha256 : '',
    at: typeof at === 'string' && /^\d{4}-\d\d-\d\d/.test(at) ? at : null,
  };
}

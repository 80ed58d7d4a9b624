/** Reads and compares versions of the app. */
import { isRecord } from '../../foundation/type-guards';

export interface UpdateBuild {
  version: string;
  /** The build number, or 0 if unknown. */
  code: number;
  url: string;
  /** The size of the file in bytes, or 0 if unknown. */
  size: number;
  /** The file's checksum as 64 hexadecimal digits, or an empty text. */
  sha256: string;
  /** The release date. Only its day is used. */
  at: string | null;
}

function parseVersion(version: string): number[] {
  return version.split(/[.-]/).map((part) => Number(/^\d+/.exec(part)?.[0] ?? 0));
}

/** Compares two versions number by number. Returns 1 if `a` is later, −1 if it is earlier, and 0 if they are equal. */
export function compareVersions(a: string, b: string): number {
  const [left, right] = [parseVersion(a), parseVersion(b)];
  for (let i = 0; i < Math.max(left.length, right.length); i++) {
    const step = Math.sign((left[i] ?? 0) - (right[i] ?? 0));
    if (step !== 0) return step;
  }
  return 0;
}

type VersionNumbers = Pick<UpdateBuild, 'version' | 'code'>;

/**
 * Whether a build is newer than the installed one, by the build numbers if both are known, otherwise by the versions. A
 * development build without a version gets no updates.
 */
export function isNewerBuild(build: VersionNumbers | null | undefined, installed: VersionNumbers): boolean {
  if (!build?.version) return false;
  if (installed.code > 0 && build.code > 0) return build.code > installed.code;
  return /^\d+(?:\.\d+)*$/.test(installed.version) && compareVersions(build.version, installed.version) === 1;
}

function parseLink(data: unknown): URL | null {
  return typeof data === 'string' && URL.canParse(data) ? new URL(data) : null;
}

/** Whether the URL leads to an installer for Windows. Returns null for an invalid URL. */
export function isWindowsInstallerUrl(url: unknown): boolean | null {
  return parseLink(url)?.pathname.toLowerCase().endsWith('.exe') ?? null;
}

function parsePositiveInteger(value: unknown): number {
  return typeof value === 'number' && value > 0 ? Math.floor(value) : 0;
}

/**
 * Reads a version from the server's response or from the stored record. Returns null if the version or an https link is
 * missing. Links with a user name are rejected, because it can disguise the real host.
 */
export function parseUpdateBuild(data: unknown): UpdateBuild | null {
  if (!isRecord(data)) return null;
  const { version, code, url, size, sha256, at } = data;
  const link = parseLink(url);
  const named = (typeof version === 'string' || typeof version === 'number') && Boolean(version);
  if (!named || link?.protocol !== 'https:' || link.username || link.password) return null;
  return {
    version: String(version),
    code: parsePositiveInteger(code),
    url: link.href,
    size: parsePositiveInteger(size),
    sha256: typeof sha256 === 'string' && /^[\da-f]{64}$/i.test(sha256) ? sha256 : '',
    at: typeof at === 'string' && /^\d{4}-\d\d-\d\d/.test(at) ? at : null,
  };
}

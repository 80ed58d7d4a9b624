/**
 * Reads `conditions.json` in the data folder, in which the server's owner configures features, announcements,
 * maintenance and app updates. Changes take effect while the server is running.
 */
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { type Static, Type } from 'typebox';
import { Value } from 'typebox/value';
import { isRecord } from '../../src/foundation/type-guards';
import { EpochMs } from '../requests/kit/query';

const RELOAD_INTERVAL_MS = 1000;

const IdField = Type.String({ minLength: 1 });
const TextField = Type.Optional(Type.String());

const FeatureItem = Type.Object({ show: Type.Object({ free: Type.Boolean() }) });

const Announcement = Type.Object({
  id: IdField,
  title: Type.String(),
  text: TextField,
  from: EpochMs,
  to: EpochMs,
  banner: Type.Optional(Type.Boolean()),
  free: Type.Optional(Type.Array(Type.String())),
});

const Notice = Type.Object({
  id: IdField,
  title: TextField,
  text: Type.String({ minLength: 1 }),
  kind: TextField,
  mode: TextField,
  from: Type.Optional(EpochMs),
  to: Type.Optional(EpochMs),
});

const Maintenance = Type.Object({ on: Type.Boolean(), text: TextField, until: Type.Optional(EpochMs) });

/** The schema of an app update. Clients recognise the platform by the file extension in the link. */
function createBuildSchema(isInstaller: boolean) {
  const isValidLink = (link: string): boolean => {
    const url = URL.canParse(link) ? new URL(link) : null;
    return url?.protocol === 'https:' && !url.username && !url.password && /\.exe$/i.test(url.pathname) === isInstaller;
  };
  const wrong = `must be an https link without a user name that ${isInstaller ? 'ends' : 'does not end'} in ".exe"`;
  return Type.Object({
    version: Type.String({ pattern: '^\\d+(\\.\\d+)*$' }),
    code: Type.Optional(Type.Integer({ minimum: 0 })),
    url: Type.Refine(Type.String(), isValidLink, () => wrong),
    size: Type.Integer({ minimum: 1 }),
    sha256: Type.String({ pattern: '^[0-9a-fA-F]{64}$' }),
    at: Type.Optional(Type.String({ pattern: '^\\d{4}-\\d\\d-\\d\\d' })),
  });
}

const OwnerSettings = Type.Partial(
  Type.Object({
    items: Type.Record(Type.String(), FeatureItem),
    events: Type.Array(Announcement),
    season: Type.Enum(['autumn', 'winter', 'spring', 'summer']),
    maintenance: Type.Union([Maintenance, Type.Null()]),
    notices: Type.Array(Notice),
    builds: Type.Partial(Type.Object({ android: createBuildSchema(false), windows: createBuildSchema(true) })),
  }),
);

export type OwnerSettings = Static<typeof OwnerSettings>;

/** Returns the paths of unknown properties, so that spelling mistakes can be reported. */
function findUnknownProperties(value: unknown, schemaValue: unknown, place = ''): string[] {
  if (!isRecord(value) || !isRecord(schemaValue)) {
    const pairs = Array.isArray(value) && Array.isArray(schemaValue) ? value : [];
    return pairs.flatMap((one, i) => findUnknownProperties(one, (schemaValue as unknown[])[i], `${place}/${i}`));
  }
  return Object.keys(value).flatMap((name) =>
    name in schemaValue
      ? findUnknownProperties(value[name], schemaValue[name], `${place}/${name}`)
      : [`${place}/${name}`],
  );
}

function parseOwnerSettings(text: string): OwnerSettings {
  // `trim` also removes a byte order mark, which some Windows editors add.
  const value: unknown = JSON.parse(text.trim());
  if (Value.Check(OwnerSettings, value)) return value;
  const errors = Value.Errors(OwnerSettings, value).map(
    ({ instancePath, message }) => `${instancePath || '/'} ${message}`,
  );
  throw new Error(errors.join('; '));
}

/**
 * Returns a function that returns the current settings. Without a file they are empty. An invalid file is reported
 * once, and the previous settings stay.
 * The file is small and every request needs it, so it is read synchronously. Asynchronous reading would take several
 * turns of the event loop, which are long on a busy server.
 */
export function createServerOwnerSettingsReader(dataDir: string): () => OwnerSettings {
  const file = join(dataDir, 'conditions.json');
  let current: OwnerSettings = {};
  let lastText: string | null = null;
  let lastError = '';
  let readAt = -Infinity;

  function read(): void {
    try {
      const text = existsSync(file) ? readFileSync(file, 'utf8') : '{}';
      lastError = '';
      if (text === lastText) return;
      lastText = text;
      current = parseOwnerSettings(text);
      const unknown = findUnknownProperties(current, Value.Clean(OwnerSettings, structuredClone(current)));
      if (unknown.length > 0) console.warn(`${file}: nothing is called ${unknown.join(', ')}`);
    } catch (error) {
      const { message } = error as Error;
      // A file that the server's user may not read fails at every attempt, which is once a second.
      if (message !== lastError) console.error(`${file} isn't used: ${message}`);
      lastError = message;
    }
  }

  return () => {
    if (Math.abs(Date.now() - readAt) >= RELOAD_INTERVAL_MS) {
      readAt = Date.now();
      read();
    }
    return current;
  };
}

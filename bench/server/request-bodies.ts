/** Request bodies that are expensive for the server, built from each path's schema. */
import { sample, stringMatching } from 'fast-check';
import type { JsonSchema } from '../../scripts/server-process';

/** As many parts as a body may have (`server/requests/responses/json-complexity.ts`), in as few bytes as possible. */
const MANY_RECORDS = `[${'{},'.repeat(9_900)}0]`;
const MANY_NUMBERS = `[${'0,'.repeat(19_000)}0]`;

/** The shortest value that the schema allows. */
function createValidValue(field: JsonSchema): unknown {
  const { type, pattern, enum: values, anyOf, items = {}, minItems = 0, properties = {}, required = [] } = field;
  if ('const' in field) return field.const;
  if (values) return values[0];
  if (anyOf?.[0]) return createValidValue(anyOf[0]);
  if (type === 'object')
    return Object.fromEntries(required.map((name) => [name, createValidValue(properties[name] ?? {})]));
  if (type === 'array') return Array.from({ length: minItems }, () => createValidValue(items));
  if (type === 'boolean') return false;
  if (type !== 'string') return field.minimum ?? 0;
  return pattern ? sample(stringMatching(new RegExp(pattern)), { numRuns: 1, seed: 1 })[0] : 'a@b.c';
}

/** Valid bodies that take much more memory once they are parsed. */
export function createInflatedBodies(body: JsonSchema): string[] {
  const passing = JSON.stringify(createValidValue({ type: 'object', ...body }));
  return [`${passing.slice(0, -1)}${passing === '{}' ? '' : ','}"junk":${MANY_RECORDS}}`];
}

/** One body for each field, in which this field is a list of many wrong entries. */
export function createInvalidBodies(body: JsonSchema): string[] {
  const passing = createValidValue({ type: 'object', ...body }) as Record<string, unknown>;
  return Object.keys(body.properties ?? { text: {} }).map((name) =>
    JSON.stringify({ ...passing, [name]: 0 }).replace(
      `${JSON.stringify(name)}:0`,
      `${JSON.stringify(name)}:${MANY_NUMBERS}`,
    ),
  );
}

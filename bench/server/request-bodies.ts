/** Request bodies that are expensive for the server, built from each path's schema. */
import { sample, stringMatching } from 'fast-check';
import type { JsonSchema } from '../../scripts/server-process';

/**
 * Short JSON lists with nearly as many values as the server accepts in a request body
 * (`server/requests/responses/json-complexity.ts`).
 */
const MANY_RECORDS = `[${'{},'.repeat(9_900)}0]`;
const MANY_NUMBERS = `[${'0,'.repeat(19_000)}0]`;

/** Returns a short value that the schema allows. */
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

/** Returns valid request bodies that take much more memory once they are parsed. */
export function createInflatedBodies(body: JsonSchema): string[] {
  const passing = JSON.stringify(createValidValue({ type: 'object', ...body }));
  return [`${passing.slice(0, -1)}${passing === '{}' ? '' : ','}"junk":${MANY_RECORDS}}`];
}

/**
 * Returns one request body for each field of the schema. In this body, the field contains a list of thousands of
 * numbers, and all other fields are valid.
 */
export function createInvalidBodies(body: JsonSchema): string[] {
  const passing = createValidValue({ type: 'object', ...body }) as Record<string, unknown>;
  return Object.keys(body.properties ?? { text: {} }).map((name) =>
    JSON.stringify({ ...passing, [name]: 0 }).replace(
      `${JSON.stringify(name)}:0`,
      `${JSON.stringify(name)}:${MANY_NUMBERS}`,
    ),
  );
}

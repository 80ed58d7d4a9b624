/** What a path may be sent: every body is checked by a schema before its handler sees it. */
import { type Static, type TObject, type TProperties, type TSchema, Type } from 'typebox';
import { Compile } from 'typebox/compile';
import type { RefusalCode } from '../../src/foundation/network/failure-codes';
import { Refusal } from './refusal';

/** Clients leave an empty field out, or send it as null. */
export function Maybe<Field extends TSchema>(field: Field) {
  return Type.Optional(Type.Union([field, Type.Null()]));
}

/** Takes a value as it came: read as a query is, a revision of null would pass for revision 0. */
export function checker<Shape extends TSchema>(shape: Shape): (value: unknown) => Static<Shape> {
  const compiled = Compile(shape);
  const { properties = {} } = shape as { properties?: Record<string, { refusedAs?: RefusalCode }> };
  return (value) => {
    if (compiled.Check(value)) return value as Static<Shape>;
    const field = compiled.Errors(value)[0]?.instancePath.split('/')[1];
    const code = (field && properties[field]?.refusedAs) || 'bad_request';
    throw new Refusal(400, code, field ? `The field "${field}" is wrong` : 'The request lacks a field');
  };
}

/** Of a checked record only the fields that its shape names. The library's own way takes a quarter of a millisecond for each. */
export function known<Shape extends TObject>({ properties }: Shape, sentRecord: Static<Shape>): Static<Shape> {
  const fields = Object.entries(sentRecord as object).filter(([name]) => Object.hasOwn(properties, name));
  return Object.fromEntries(fields) as Static<Shape>;
}

/** For a field's schema: the code by which a wrong value is refused. */
export function refusedAs(code: RefusalCode) {
  return { refusedAs: code };
}

/** The options of a route whose body has these fields. */
export function sent<Fields extends TProperties>(fields: Fields) {
  return {
    schema: { body: Type.Object(fields) },
    validatorCompiler: ({ schema }: { schema: unknown }) => {
      const check = checker(schema as TSchema);
      return (value: unknown) => {
        try {
          return { value: check(value) };
        } catch (error) {
          return { error: error as Refusal };
        }
      };
    },
  };
}

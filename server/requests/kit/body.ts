/** What a path may be sent: every body is checked by a schema before its handler sees it. */
import { type Static, type TObject, type TProperties, type TSchema, Type } from 'typebox';
import { Compile } from 'typebox/compile';
import type { ServerErrorCode } from '../../../src/foundation/network/error-codes';
import { recordOrEmpty } from '../../../src/foundation/type-guards';
import { HttpError } from './http-error';

/** Clients leave an empty field out, or send it as null. */
export function OptionalOrNull<Field extends TSchema>(field: Field) {
  return Type.Optional(Type.Union([field, Type.Null()]));
}

/** Takes a value as it came: read as a query is, a revision of null would pass for revision 0. */
export function createValidator<Shape extends TObject>(shape: Shape): (value: unknown) => Static<Shape> {
  const compiled = Compile(shape);
  const fields = Object.entries<TSchema & { refusedAs?: ServerErrorCode }>(shape.properties).map(([name, field]) => {
    return { name, compiled: Compile(field), code: field.refusedAs ?? 'bad_request' };
  });
  return (value) => {
    if (compiled.Check(value)) return value as Static<Shape>;
    // Each by itself: the library would list every fault of a list of thousands, which takes long.
    const record = recordOrEmpty(value);
    const lacks = shape.required?.some((name) => !(name in record));
    const wrong = fields.find((field) => field.name in record && !field.compiled.Check(record[field.name]));
    if (lacks || !wrong) throw new HttpError(400, 'bad_request', 'The request lacks a field');
    throw new HttpError(400, wrong.code, `The field "${wrong.name}" is wrong`);
  };
}

/** Of a checked record only the fields that its shape names. The library's own way takes a quarter of a millisecond for each. */
export function pickKnownFields<Shape extends TObject>(
  { properties }: Shape,
  sentRecord: Static<Shape>,
): Static<Shape> {
  const fields = Object.entries(sentRecord as object).filter(([name]) => Object.hasOwn(properties, name));
  return Object.fromEntries(fields) as Static<Shape>;
}

/** For a field's schema: the code by which a wrong value is refused. */
export function withErrorCode(code: ServerErrorCode) {
  return { refusedAs: code };
}

/** The options of a route whose body has these fields. */
export function withBodySchema<Fields extends TProperties>(fields: Fields) {
  return {
    schema: { body: Type.Object(fields) },
    validatorCompiler: ({ schema }: { schema: unknown }) => {
      const shape = schema as TObject;
      const check = createValidator(shape);
      return (value: unknown) => {
        try {
          // Whatever else has come may be many times as large as its text, and the handler may have to wait.
          return { value: pickKnownFields(shape, check(value)) };
        } catch (error) {
          return { error: error as HttpError };
        }
      };
    },
  };
}

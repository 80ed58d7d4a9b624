/** Checks request bodies against a schema before a handler gets them. */
import { type Static, type TObject, type TProperties, type TSchema, Type } from 'typebox';
import { Compile } from 'typebox/compile';
import type { ServerErrorCode } from '../../../src/foundation/network/error-codes';
import { recordOrEmpty } from '../../../src/foundation/type-guards';
import { HttpError } from './http-error';

export function OptionalOrNull<Field extends TSchema>(field: Field) {
  return Type.Optional(Type.Union([field, Type.Null()]));
}

/**
 * Returns a function that checks a value against a schema and throws an `HttpError` if it doesn't match. Values aren't
 * converted: otherwise a revision of null would become revision 0.
 */
export function createValidator<Shape extends TObject>(shape: Shape): (value: unknown) => Static<Shape> {
  const compiled = Compile(shape);
  const fields = Object.entries<TSchema & { refusedAs?: ServerErrorCode }>(shape.properties).map(([name, field]) => {
    return { name, compiled: Compile(field), code: field.refusedAs ?? 'bad_request' };
  });
  return (value) => {
    if (compiled.Check(value)) return value as Static<Shape>;
    // Each field is checked separately, because the library would collect the errors of all entries of a long list.
    const record = recordOrEmpty(value);
    const isFieldMissing = shape.required?.some((name) => !(name in record));
    const wrongField = fields.find((field) => field.name in record && !field.compiled.Check(record[field.name]));
    if (isFieldMissing || !wrongField) throw new HttpError(400, 'bad_request', 'The request lacks a field');
    throw new HttpError(400, wrongField.code, `The field "${wrongField.name}" is wrong`);
  };
}

/**
 * Returns only those fields of a checked body that its schema names. The schema library has such a function, too, but
 * that takes 0.25 ms for each body.
 */
export function pickKnownFields<Shape extends TObject>(
  { properties }: Shape,
  sentRecord: Static<Shape>,
): Static<Shape> {
  const fields = Object.entries(sentRecord as object).filter(([name]) => Object.hasOwn(properties, name));
  return Object.fromEntries(fields) as Static<Shape>;
}

/** Returns an option for a field's schema: the error code with which a wrong value is refused. */
export function createInvalidFieldErrorOption(code: ServerErrorCode) {
  return { refusedAs: code };
}

/**
 * Returns the route options that check the request's body. Fields that the schema doesn't name are removed from the
 * body.
 */
export function createBodyValidationOptions<Fields extends TProperties>(fields: Fields) {
  return {
    schema: { body: Type.Object(fields) },
    validatorCompiler: ({ schema }: { schema: unknown }) => {
      const shape = schema as TObject;
      const check = createValidator(shape);
      return (value: unknown) => {
        try {
          // Unknown fields are removed at once, because they can take much memory while the handler waits.
          return { value: pickKnownFields(shape, check(value)) };
        } catch (error) {
          return { error: error as HttpError };
        }
      };
    },
  };
}

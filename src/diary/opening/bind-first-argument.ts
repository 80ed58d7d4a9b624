type Operations<Subject> = Record<string, (subject: Subject, ...rest: never[]) => unknown>;

export type WithoutFirstArgument<Subject, Ops extends Operations<Subject>> = {
  [Name in keyof Ops]: Ops[Name] extends (subject: Subject, ...rest: infer Rest) => infer Result
    ? (...rest: Rest) => Result
    : never;
};

/**
 * Returns functions that call those in `operations` with the result of `getSubject` as the first argument. Callers pass
 * only the remaining arguments.
 */
export function bindFirstArgument<Subject, Ops extends Operations<Subject>>(
  getSubject: () => Subject,
  operations: Ops,
): WithoutFirstArgument<Subject, Ops> {
  const entries = Object.entries(operations).map(([name, op]) => [
    name,
    (...rest: never[]) => op(getSubject(), ...rest),
  ]);
  return Object.fromEntries(entries) as WithoutFirstArgument<Subject, Ops>;
}

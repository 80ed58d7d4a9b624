/**
 * Creates a stub for DOM objects. Most of its properties are the stub itself, and so is the result of calling or
 * constructing it, so the app's drawing code runs without effect.
 */

/**
 * Properties that are null instead of the stub. For example, loops over neighbouring elements would otherwise never
 * end, and `await` would take the stub for a promise that never resolves.
 */
const MISSING_PROPERTIES = new Set<PropertyKey>([
  'then',
  'firstChild',
  'lastChild',
  'firstElementChild',
  'lastElementChild',
  'nextSibling',
  'nextElementSibling',
  'previousElementSibling',
  'parentElement',
  'parentNode',
  'activeElement',
  'fullscreenElement',
  'hash',
]);

export function createDomStub(properties: Record<PropertyKey, unknown> = {}): object {
  const stub: object = new Proxy(function () {}, {
    get(_, name) {
      if (Object.hasOwn(properties, name)) return properties[name];
      if (name === Symbol.toPrimitive) return () => '';
      if (name === Symbol.iterator) return () => [][Symbol.iterator]();
      if (name === 'length') return 0;
      return MISSING_PROPERTIES.has(name) ? null : stub;
    },
    set: () => true,
    has: () => false,
    apply: () => stub,
    construct: () => stub,
  });
  return stub;
}

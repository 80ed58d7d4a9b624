/** An object that stands in for the DOM: every property, call and construction returns the same stub again. */

/** Properties that are null, because loops over neighbouring elements would never end otherwise. */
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

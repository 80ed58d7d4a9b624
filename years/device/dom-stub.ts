/** An object that stands in for the DOM: every property, call and construction returns the same stub again. */

/** Properties that are null, because loops over neighbouring elements would never end otherwise. */
const ABSENT = new Set<PropertyKey>([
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

export function createDomStub(known: Record<PropertyKey, unknown> = {}): object {
  const thing: object = new Proxy(function () {}, {
    get(_, name) {
      if (Object.hasOwn(known, name)) return known[name];
      if (name === Symbol.toPrimitive) return () => '';
      if (name === Symbol.iterator) return () => [][Symbol.iterator]();
      if (name === 'length') return 0;
      return ABSENT.has(name) ? null : thing;
    },
    set: () => true,
    has: () => false,
    apply: () => thing,
    construct: () => thing,
  });
  return thing;
}

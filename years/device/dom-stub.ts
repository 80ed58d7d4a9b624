/** Stands in the place of a page: everything can be asked of it, and nothing is there. */

/** What loops and conditions ask for: an element that has no neighbours. */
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

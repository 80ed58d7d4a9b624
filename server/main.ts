import { on } from '../src/foundation/bus';
console.log(typeof on);

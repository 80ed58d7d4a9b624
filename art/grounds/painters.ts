// The painters of the backdrops; each is exported under its theme's id.
export { spring } from './blossom';
export { standard } from './candles';
export { spb } from './neva/neva';
export { wallst } from './newspaper';
export { autumn } from './park';
export { summer } from './sea';
export { football } from './stadium';
export { winter } from './street';

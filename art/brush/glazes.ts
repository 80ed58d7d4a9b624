// The colour gradients that the enamel figures share, each from top to bottom.
export const GOLD = ['#ffe566', '#ffab1a'];
/**
 * The gradient spans the shape's own bounds, so even a low shape runs from the first colour to the
 * second.
 */
export const OLD_GOLD = ['#f0ad24', '#cf7a0c'];
export const ORANGE = ['#ffa53d', '#ff5a1f'];
export const RED = ['#ff6262', '#e01a3c'];
export const PINK = ['#ffb0b8', '#ff7f95'];
export const VIOLET = ['#c58bff', '#6d3be8'];
export const BLUE = ['#5cb8ff', '#2465ea'];
export const ICE = ['#c9f4ff', '#62c4ff'];
export const GREEN = ['#7be66a', '#17a64e'];
export const BROWN = ['#c4834c', '#8a4d28'];
export const CREAM = ['#fff3dc', '#f3d2a2'];
export const WHITE = ['#ffffff', '#dfe8f6'];
export const STEEL = ['#dfe8f5', '#8b9dba'];
export const NIGHT = ['#3b4288', '#191a48'];
/**
 * A single text instead of a pair, so it is used as it is, without measuring the shape.
 */
export const INK = '#241a33';

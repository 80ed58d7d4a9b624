/** The SVG path of a maple leaf in a box of 24 units, centred near (12, 12.5). */
export const MAPLE_LEAF_PATH =
  'M12 1.6l2 3.8 1.6-.8-.8 4.8 2.7-2.6.6 1.6 3.2-.6-1.1 3 1.6 1.2-4.7 3.9.6 1.9-5-.7.2 5.3h-1.8l.2-5.3-5 .7.6-1.9-4.7-3.9 1.6-1.2-1.1-3 3.2.6.6-1.6 2.7 2.6-.8-4.8 1.6.8z';

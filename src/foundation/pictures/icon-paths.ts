function formatPathNumbers(...values: number[]): string {
  return values.map((value) => Number(value.toFixed(2))).join(' ');
}

function ellipsePath(x: number, y: number, rx: number, ry = rx): string {
  return `M${formatPathNumbers(x - rx, y)}a${formatPathNumbers(rx, ry)} 0 1 0 ${formatPathNumbers(2 * rx, 0)}a${formatPathNumbers(rx, ry)} 0 1 0 ${formatPathNumbers(-2 * rx, 0)}`;
}

function roundedRectPath(x: number, y: number, width: number, height: number, r: number): string {
  const corner = (dx: number, dy: number): string => `a${formatPathNumbers(r, r)} 0 0 1 ${formatPathNumbers(dx, dy)}`;
  const across = width - 2 * r;
  const down = height - 2 * r;
  return `M${formatPathNumbers(x + r, y)}h${formatPathNumbers(across)}${corner(r, r)}v${formatPathNumbers(down)}${corner(-r, r)}h${formatPathNumbers(-across)}${corner(-r, -r)}v${formatPathNumbers(-down)}${corner(r, -r)}`;
}

/** The SVG path of each icon on a grid of 24 × 24, drawn as a line of width 1.8 with round ends. */
export const ICON_PATHS = new Map(
  Object.entries({
    overview:
      roundedRectPath(4, 4, 6.4, 6.4, 1.5) +
      roundedRectPath(13.6, 4, 6.4, 6.4, 1.5) +
      roundedRectPath(4, 13.6, 6.4, 6.4, 1.5) +
      roundedRectPath(13.6, 13.6, 6.4, 6.4, 1.5),
    portfolio: 'M3.5 8h17v11.5h-17zM8.5 8V5.2h7V8M3.5 13h17M12 11.8v2.4',
    assets: 'M3.5 20h17M6 16.8v-4.3M10 16.8V7.5M14 16.8V4M18 16.8v-6.5',
    operations: `M4 6h3.7M12.3 6H20M4 12h9.7M18.3 12H20M4 18h1.7M10.3 18H20${ellipsePath(10, 6, 2.3)}${ellipsePath(16, 12, 2.3)}${ellipsePath(8, 18, 2.3)}`,
    analytics: 'M3.5 20h17M4 15.5l5-5 3.7 3.3 6.8-7.5M14.9 6.3h4.6v4.6',
    settings: `M10.2 5.5 10.6 3.2 13.4 3.2 13.8 5.5 15.3 6.2 17.2 4.8 19.2 6.8 17.8 8.7 18.5 10.2 20.8 10.6 20.8 13.4 18.5 13.8 17.8 15.3 19.2 17.2 17.2 19.2 15.3 17.8 13.8 18.5 13.4 20.8 10.6 20.8 10.2 18.5 8.7 17.8 6.8 19.2 4.8 17.2 6.2 15.3 5.5 13.8 3.2 13.4 3.2 10.6 5.5 10.2 6.2 8.7 4.8 6.8 6.8 4.8 8.7 6.2z${ellipsePath(12, 12, 3)}`,
    bell: 'M6 16.5V11a6 6 0 0 1 12 0v5.5l1.6 1.5H4.4zM10 20.5h4',
    search: `M15.2 15.2 20.5 20.5${ellipsePath(10.5, 10.5, 6.5)}`,
    plus: 'M12 5v14M5 12h14',
    minus: 'M5 12h14',
    up: 'M7 17 17 7M8.5 7H17v8.5',
    down: 'M17 7 7 17M15.5 17H7V8.5',
    trendUp: 'M3.5 16.5 9 11l4 4 7.5-8M15 7h5.5v5.5',
    trendDown: 'M3.5 7.5 9 13l4-4 7.5 8M15 17h5.5v-5.5',
    swap: 'M4 8.5h15M15.5 5 19 8.5 15.5 12M20 15.5H5M8.5 12 5 15.5 8.5 19',
    coins: `M3.5 7c0 1.7 2.7 3 6 3s6-1.3 6-3-2.7-3-6-3-6 1.3-6 3zM3.5 7v5c0 1.7 2.7 3 6 3 .6 0 1.2 0 1.8-.1M15.5 7v2.6M8.5 15.5v1.6c0 1.7 2.7 3 6 3s6-1.3 6-3v-4.6${ellipsePath(14.5, 12.6, 6, 3)}`,
    edit: 'M5 15.5 15.6 4.9l3.5 3.5L8.5 19H5zM13.5 7l3.5 3.5M12.5 20.5H20',
    note: 'M6 3.5h8.5l4 4v13H6zM14 3.5V8h4.5M9 12.5h6.5M9 16h4.5',
    calendar: 'M4 6.5h16v14H4zM4 10.8h16M8.5 4v4.2M15.5 4v4.2',
    candles: 'M8 3.5v3M8 15v5.5M5.5 6.5h5V15h-5zM16 4v5M16 16.5V20M13.5 9h5v7.5h-5z',
    line: `M5.4 15.6 10 10.5l4 3.5 4.4-5.8${ellipsePath(4, 17, 1.6)}${ellipsePath(19.8, 6.8, 1.6)}`,
    download: 'M12 4v11M7.5 10.8l4.5 4.5 4.5-4.5M4.5 19.8h15',
    upload: 'M12 15.5v-11M7.5 8.7l4.5-4.5 4.5 4.5M4.5 19.8h15',
    excel: 'M6 3.5h8.5l4 4v13H6zM14 3.5V8h4.5M9.8 12l4.8 5.2M14.6 12l-4.8 5.2',
    refresh: 'M19.5 12a7.5 7.5 0 1 1-2.2-5.3L19.5 9M19.5 4.5V9H15',
    trash: 'M4.5 6.8h15M9.5 6.8V4h5v2.8M6.5 6.8l.9 13.7h9.2l.9-13.7M10.3 10.8v5.6M13.7 10.8v5.6',
    close: 'M6 6l12 12M18 6 6 18',
    chevR: 'M9.5 5.5 16 12l-6.5 6.5',
    chevL: 'M14.5 5.5 8 12l6.5 6.5',
    chevU: 'M5.5 15 12 8.5l6.5 6.5',
    chevD: 'M5.5 9l6.5 6.5L18.5 9',
    arrowR: 'M4.5 12h15M14 6.5l5.5 5.5-5.5 5.5',
    grip: [6, 12, 18].map((y) => ellipsePath(9, y, 0.6) + ellipsePath(15, y, 0.6)).join(''),
    sortDesc: 'M6.5 4.5v15M3.3 16.3l3.2 3.2 3.2-3.2M13 6h7.5M13 12h5.5M13 18h3.5',
    sortAsc: 'M6.5 19.5v-15M3.3 7.7l3.2-3.2 3.2 3.2M13 6h3.5M13 12h5.5M13 18h7.5',
    layers: 'M12 3.8 3.5 8.3l8.5 4.5 8.5-4.5zM3.5 12.3l8.5 4.5 8.5-4.5M3.5 16.2l8.5 4.5 8.5-4.5',
    filter: 'M4 5h16l-6.2 7.4V19l-3.6-2v-4.6z',
    finger:
      'M6 7.8a7.3 7.3 0 0 1 12 0M4.8 15.5c.5-1.3.7-2.6.7-4a6.5 6.5 0 0 1 13 0c0 2.5-.2 4.6-.8 6.6M8 18.2c.8-2 1.1-4.2 1.1-6.7a2.9 2.9 0 0 1 5.8 0c0 3.5-.4 6.3-1.4 9M12 11.5c0 3.6-.4 6.3-1.5 9',
    lock: 'M5.5 10.5h13v10h-13zM8.2 10.5V8a3.8 3.8 0 0 1 7.6 0v2.5M12 14.2v2.6',
    palette: `M12 3.5a8.5 8.5 0 1 0 0 17c1.6 0 2-1 1.6-2.2-.6-1.7.4-3 2.2-3h2.2c1.6 0 2.5-1.1 2.5-3.1 0-4.9-3.9-8.7-8.5-8.7z${ellipsePath(8, 11, 0.7)}${ellipsePath(11.5, 7.6, 0.7)}${ellipsePath(15.8, 9, 0.7)}`,
    check: 'M4.8 12.6l5 4.9L19.4 6.8',
    wallet:
      'M4 7.5h14.5A1.5 1.5 0 0 1 20 9v9.5a1.5 1.5 0 0 1-1.5 1.5h-13A1.5 1.5 0 0 1 4 18.5zM4 7.5 15.5 4v3.5M20 12h-4.2a1.8 1.8 0 0 0 0 3.6H20',
    shield: 'M12 3.5l7 2.7v5.3c0 4.5-2.9 7.7-7 9-4.1-1.3-7-4.5-7-9V6.2zM8.7 12l2.4 2.4 4.3-4.5',
    cloud: 'M7 19a4.2 4.2 0 0 1-.6-8.3A5.9 5.9 0 0 1 17.6 9.6 4.7 4.7 0 0 1 17 19zM12 16.3v-5M9.7 13.5l2.3-2.3 2.3 2.3',
    bot: `M5 9h14v10H5zM12 9V5.5M3 12.5v3M21 12.5v3M9.5 16h5${ellipsePath(12, 4.3, 1.2)}${ellipsePath(9.2, 12.8, 0.6)}${ellipsePath(14.8, 12.8, 0.6)}`,
    play: 'M7.5 4.5v15L19 12z',
    target: ellipsePath(12, 12, 8.5) + ellipsePath(12, 12, 4.8) + ellipsePath(12, 12, 1.2),
    book: 'M12 6.5c-2-1.5-4.5-2-8-2V18c3.5 0 6 .5 8 2 2-1.5 4.5-2 8-2V4.5c-3.5 0-6 .5-8 2zM12 6.5V20',
    info: `M12 11v5.5M12 7.6v.2${ellipsePath(12, 12, 8.5)}`,
    pie: 'M11 4.2a8 8 0 1 0 8.8 8.8H11zM14.5 3.8v5.7h5.7a6.4 6.4 0 0 0-5.7-5.7z',
    zap: 'M13 3 5 13.5h6L10.5 21 19 10.5h-6z',
    pickaxe:
      'M4.5 19.5l9.7-9.7M6.5 5.5c3.2-1.3 6.5-.6 8.7 1.6l1.7 1.7c2.2 2.2 2.9 5.5 1.6 8.7-.9-3.2-2.2-5.4-4.3-7.7-2.3-2.1-4.5-3.4-7.7-4.3z',
    bank: 'M3.5 9 12 4l8.5 5zM5.5 9v8.5M10 9v8.5M14 9v8.5M18.5 9v8.5M3.5 20.3h17M3.5 17.5h17',
    database: `M4.5 6v12c0 1.7 3.4 3 7.5 3s7.5-1.3 7.5-3V6M4.5 12c0 1.7 3.4 3 7.5 3s7.5-1.3 7.5-3${ellipsePath(12, 6, 7.5, 3)}`,
    globe: `M3.5 12h17M12 3.5c5 5 5 12 0 17M12 3.5c-5 5-5 12 0 17${ellipsePath(12, 12, 8.5)}`,
    tag: `M4 4.5h8l8.5 8.5-7.5 7.5L4.5 12z${ellipsePath(8.4, 8.6, 1.2)}`,
    eyeOff:
      'M4 4l16 16M9.5 6.3A9.5 9.5 0 0 1 12 6c5.5 0 9 6 9 6a15 15 0 0 1-2.8 3.4M6.3 8.2A15.5 15.5 0 0 0 3 12s3.5 6 9 6c1.3 0 2.4-.3 3.4-.8M10 10.2a2.6 2.6 0 0 0 3.7 3.7',
    expand: 'M4.5 9V4.5H9M15 4.5h4.5V9M19.5 15v4.5H15M9 19.5H4.5V15',
    sun: `M12 2.8v2.4M12 18.8v2.4M2.8 12h2.4M18.8 12h2.4M5.5 5.5l1.7 1.7M16.8 16.8l1.7 1.7M18.5 5.5l-1.7 1.7M7.2 16.8l-1.7 1.7${ellipsePath(12, 12, 3.8)}`,
    moon: 'M19.8 14.4A8.2 8.2 0 0 1 9.6 4.2a8.2 8.2 0 1 0 10.2 10.2z',
    phone: `${roundedRectPath(7, 3, 10, 18, 2)}M10.8 17.8h2.4`,
    lang: 'M3.5 6h9M8 3.8V6M10.7 6c-.8 3.6-3.3 6.6-7.2 8.2M5.4 8.8c1.1 2.2 3 3.9 5.3 4.9M12 20.5l4.3-10 4.3 10M13.5 17.2h5.6',
    smile:
      'M14.2 6.2a7.5 7.5 0 1 0 4.1 5.1M8 15.2c.8 1.2 1.8 1.7 3 1.7s2.2-.5 3-1.7M8.7 11v.1M13.3 11v.1M19 2.5v5M16.5 5h5',
    back: 'M19.5 12h-15M10 6.5 4.5 12l5.5 5.5',
    copy: `${roundedRectPath(8.5, 8.5, 11.5, 11.5, 2)}M15.5 8.5V6a2 2 0 0 0-2-2H6a2 2 0 0 0-2 2v7.5a2 2 0 0 0 2 2h2.5`,
    image: `${roundedRectPath(3.5, 5, 17, 14, 2)}M4 17l4.8-4.3 3.7 3.2 3.2-2.8 4.3 3.7${ellipsePath(8.6, 9.6, 1.4)}`,
    eye: `M3 12s3.5-6 9-6 9 6 9 6-3.5 6-9 6-9-6-9-6z${ellipsePath(12, 12, 2.6)}`,
    voice: 'M4.5 10.5v3M8.2 7.5v9M12 4v16M15.8 8.5v7M19.5 10.5v3',
    news: 'M4 5h13v14.5H6A2 2 0 0 1 4 17.5zM17 9h3.2v8.5a2 2 0 0 1-2 2H6M7 8.7h7M7 12.2h7M7 15.7h4',
    users: `M3 19.5c.5-3.5 2.8-5.2 6-5.2s5.5 1.7 6 5.2M15.6 5a3.3 3.3 0 0 1 0 6.4M17.6 14.6c1.9.7 3 2.3 3.4 4.9${ellipsePath(9, 8.2, 3.5)}`,
    bulb: 'M9.2 17.5c0-2.2-3.2-3.3-3.2-7a6 6 0 0 1 12 0c0 3.7-3.2 4.8-3.2 7zM10 20.5h4',
    chat: 'M4 5.5h16V17h-8.5L7 20.5V17H4zM8.5 11.3v.1M12 11.3v.1M15.5 11.3v.1',
    heart: 'M12 20S4 15 4 9.3A4.3 4.3 0 0 1 12 7a4.3 4.3 0 0 1 8 2.3C20 15 12 20 12 20z',
    send: 'M20.5 3.5l-17 7 6.5 3.5 3.5 6.5zM10 14l4.5-4.5',
    more: ellipsePath(5.5, 12, 0.6) + ellipsePath(12, 12, 0.6) + ellipsePath(18.5, 12, 0.6),
    user: `M4.5 20.5c.6-4 3.6-6 7.5-6s6.9 2 7.5 6${ellipsePath(12, 8, 4)}`,
    mail: `${roundedRectPath(3.5, 5.5, 17, 13, 1.5)}M4.2 7l7.8 6 7.8-6`,
    logout: 'M11 4.5h8.5v15H11M15 12H3.5M7.5 8l-4 4 4 4',
  }),
);

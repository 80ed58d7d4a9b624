/** The common names of coins, by ticker. Exchanges report only the tickers. */

/**
 * Not translated: the English name first, then the names that people use in the app's languages. Spellings that differ
 * only by an accent, or by Ukrainian and Belarusian letters, need no entry of their own.
 */
const NAMES = {
  BTC: 'Bitcoin, Биткоин, Биток, Bitkoin, Բիթքոին, Բիտկոին, ბიტკოინი, 比特币',
  ETH: 'Ethereum, Ether, Эфириум, Эфир, Этериум, Efirium, Eter, Էթերիում, Եթերիում, Էթեր, ეთერიუმი, 以太坊, 以太币',
  SOL: 'Solana, Солана, Սոլանա, სოლანა, 索拉纳',
  BNB: 'BNB, Binance Coin, Бинанс коин, 币安币',
  XRP: 'XRP, Ripple, Рипл, Риппл, Ռիփլ, რიპლი, 瑞波币',
  TON: 'Toncoin, Тонкоин, Թոնքոին, ტონკოინი',
  GRAM: 'Gram, Грам',
  DOGE: 'Dogecoin, Догикоин, Доджкоин, Догекоин, Դոջքոին, დოჯკოინი, 狗狗币',
  ADA: 'Cardano, Кардано, Կարդանո, კარდანო, 艾达币, 卡尔达诺',
  TRX: 'TRON, Трон, Թրոն, ტრონი, 波场',
  AVAX: 'Avalanche, Аваланч, 雪崩',
  LINK: 'Chainlink, Чейнлинк',
  DOT: 'Polkadot, Полкадот, 波卡',
  LTC: 'Litecoin, Лайткоин, Laytkoin, Լայթքոին, ლაიტკოინი, 莱特币',
  BCH: 'Bitcoin Cash, Биткоин кэш, 比特币现金',
  XLM: 'Stellar, Стеллар, 恒星币',
  SUI: 'Sui, Суи',
  HBAR: 'Hedera, Хедера',
  XMR: 'Monero, Монеро, 门罗币',
  NEAR: 'NEAR Protocol, Ниар',
  APT: 'Aptos, Аптос',
  UNI: 'Uniswap, Юнисвап',
  AAVE: 'Aave, Ааве',
  ATOM: 'Cosmos, Космос',
  ETC: 'Ethereum Classic, Эфириум классик, 以太经典',
  ICP: 'Internet Computer, Интернет компьютер',
  FIL: 'Filecoin, Файлкоин, 文件币',
  ARB: 'Arbitrum, Арбитрум',
  OP: 'Optimism, Оптимизм',
  INJ: 'Injective',
  TAO: 'Bittensor, Биттензор',
  RENDER: 'Render, Рендер',
  FET: 'Artificial Superintelligence Alliance, Fetch.ai',
  WLD: 'Worldcoin, Ворлдкоин, 世界币',
  ONDO: 'Ondo, Ондо',
  HYPE: 'Hyperliquid, Гиперликвид',
  ENA: 'Ethena, Этена',
  PEPE: 'Pepe, Пепе',
  SHIB: 'Shiba Inu, Шиба ину, 柴犬币',
  BONK: 'Bonk, Бонк',
  WIF: 'dogwifhat',
  FLOKI: 'Floki, Флоки',
  KAS: 'Kaspa, Каспа',
  NOT: 'Notcoin, Ноткоин',
  GOMINING: 'GoMining, Гомайнинг',
  ALGO: 'Algorand, Алгоранд',
  VET: 'VeChain, Вечейн, 唯链',
  SEI: 'Sei, Сеи',
  TIA: 'Celestia, Целестия',
  USDT: 'Tether, Тезер, Тетер, 泰达币',
  USDC: 'USD Coin',
  DAI: 'Dai',
  XAUT: 'Tether Gold',
  PAXG: 'PAX Gold',
  POL: 'Polygon, Полигон, Matic, Матик',
  ZEC: 'Zcash',
  DASH: 'Dash, Дэш, 达世币',
  XTZ: 'Tezos, Тезос',
  EOS: 'EOS, 柚子',
  STX: 'Stacks',
  IMX: 'Immutable',
  GRT: 'The Graph',
  LDO: 'Lido, Лидо',
  CRV: 'Curve',
  MKR: 'Maker, Мейкер',
  SAND: 'The Sandbox, Sandbox, Сэндбокс',
  MANA: 'Decentraland, Децентраленд',
  AXS: 'Axie Infinity',
  CHZ: 'Chiliz, Чилиз',
  JUP: 'Jupiter, Юпитер',
  RAY: 'Raydium, Рейдиум',
  CAKE: 'PancakeSwap, Панкейк',
  LUNC: 'Terra Classic, Терра классик',
  LUNA: 'Terra, Терра',
  DOGS: 'Dogs, Догс',
} as Readonly<Record<string, string | undefined>>;

export function listCoinNames(ticker: string): readonly string[] {
  const names = Object.hasOwn(NAMES, ticker) ? NAMES[ticker] : undefined;
  return names?.split(', ') ?? [];
}

/** Returns the English name of a coin; an empty text for a coin that isn't in the list. */
export function findEnglishCoinName(ticker: string): string {
  return listCoinNames(ticker)[0] ?? '';
}

export const TICKERS_WITH_NAMES = Object.keys(NAMES);

/**
 * The sheet that creates a portfolio for a public wallet address. The address is read first, and if that fails, no
 * portfolio is created. This doesn't find every typing error: on Ethereum and Solana, for example, an address with a
 * wrong character may be valid, too, and has a balance of zero.
 */
import { FormSheet } from '../../../account/sheets/form-sheet';
import { renderInfoNote, renderHintParagraph } from '../../../account/sheets/form-parts';
import type { AccountConnection } from '../../../diary/types';
import { getErrorMessage } from '../../../foundation/helpers';
import { T } from '../../../foundation/i18n';
import { html, type Markup, type MarkupPart } from '../../../foundation/text/markup';
import type { Sheet } from '../../../foundation/ui/sheets/sheets';
import {
  getChainName,
  CHAINS,
  detectChain,
  normalizeAddress,
  shortenAddress,
  isValidAddress,
} from '../../connection/chains';
import { fetchWalletSnapshot } from '../../wallet/snapshot';
import {
  syncNewLinkedPortfolio,
  createUnsyncedLinkedPortfolio,
  type NewLinkedPortfolio,
} from './create-linked-portfolio';
import { listAccountConnectionsOfAllPortfolios } from './device-connections';
import { renderChoiceField, renderTextField, renderInputCheckResult } from './form-fields';
import { isLikelySecret } from './secret';
import { vibrate } from '../../../foundation/ui/elements';
import { renderChoiceChips } from '../../../foundation/ui/choices';

const SECRET_WARNING = 'Это похоже на сид-фразу или приватный ключ — не вводите их! Нужен только публичный адрес.';

/**
 * Tells the user whether the entered address is valid, and for which network. `chosenNetwork` is empty if the network
 * is detected by the address.
 */
function renderAddressVerdict(address: string, chosenNetwork: string): Markup {
  if (!normalizeAddress(address)) return renderInputCheckResult();
  if (isLikelySecret(address)) return renderInputCheckResult(T(SECRET_WARNING));
  const chain = chosenNetwork || detectChain(address);
  if (!chain) return renderInputCheckResult(T('Не похоже на адрес кошелька'));
  const c = getChainName(chain);
  return isValidAddress(chain, address)
    ? renderInputCheckResult(T('Адрес сети {c}', { c }), true)
    : renderInputCheckResult(T('Это не адрес сети {c}', { c }));
}

/**
 * Whether a portfolio for the address exists. Upper and lower case don't matter in an EVM address, where they are only
 * a checksum.
 */
function hasPortfolio(chain: string, address: string): boolean {
  const plain = (text: unknown): string =>
    chain === 'evm' ? normalizeAddress(text).toLowerCase() : normalizeAddress(text);
  return listAccountConnectionsOfAllPortfolios().links.some(
    (connection) => connection.chain === chain && plain(connection.addr) === plain(address),
  );
}

/** Returns the new connection, or an error message for the address. */
function createWalletConnection(typed: string, chosenNetwork: string): AccountConnection | string {
  const [addr, chain] = [normalizeAddress(typed), chosenNetwork || detectChain(typed)];
  if (isLikelySecret(typed)) return T(SECRET_WARNING);
  if (!addr) return T('Введите адрес кошелька');
  if (!chain) return T('Не удалось определить сеть по адресу. Выберите её вручную.');
  if (!isValidAddress(chain, addr)) return T('Это не адрес сети {c}', { c: getChainName(chain) });
  return hasPortfolio(chain, addr)
    ? T('Портфель этого адреса уже есть')
    : { ex: 'wallet', chain, addr, hint: shortenAddress(addr) };
}

function renderBody(typed: string, chosenNetwork: string): MarkupPart {
  const networks = CHAINS.map(({ id, name }) => [id, name] as const);
  const why = T(
    'Адрес кошелька открыт всем — по нему видно баланс, но нельзя ничего перевести. Никогда не вводите сид-фразу (12–24 слова) или приватный ключ: их не просит ни одно приложение для учёта.',
  );
  return [
    renderTextField(
      { name: 'addr', label: T('Адрес кошелька'), placeholder: T('Например, bc1q… или 0x…') },
      renderAddressVerdict(typed, chosenNetwork),
    ),
    renderChoiceField(
      T('Сеть'),
      renderChoiceChips([['', T('Определить по адресу'), 'search'], ...networks], chosenNetwork, 'mode'),
    ),
    renderInfoNote('shield', html`<b>${T('Только публичный адрес.')}</b> ${why}`),
    renderHintParagraph(
      T(
        'Bitcoin и Litecoin — баланс и вся история адреса. Ethereum и сети EVM (BNB Chain, Polygon, Arbitrum, Base, Optimism), Tron, Solana, TON — баланс монеты сети и известных токенов (USDT, USDC…), изменения записываются с момента подключения.',
      ),
    ),
  ];
}

async function createWalletPortfolio(
  sheet: Sheet,
  portfolio: NewLinkedPortfolio,
  connection: AccountConnection,
): Promise<void> {
  await fetchWalletSnapshot(connection, Date.now());
  if (sheet.closed) return;
  sheet.close();
  const done = T('Портфель «{n}» следит за адресом {a}', { n: portfolio.name, a: shortenAddress(connection.addr) });
  if (await createUnsyncedLinkedPortfolio(portfolio, connection, done)) await syncNewLinkedPortfolio();
}

export function openWalletSheet(portfolio: NewLinkedPortfolio): Sheet {
  let chosenNetwork = '';
  const form = new FormSheet({
    title: T('Портфель по адресу кошелька'),
    button: { icon: 'check' },
    label: ({ isBusy: busy }) => (busy ? T('Читаем адрес…') : T('Подключить')),
    body: (self) => renderBody(self.value('addr'), chosenNetwork),
    explainError: (error) => T('Адрес не прочитан: {e}', { e: getErrorMessage(error) }),
    clickHandlers: {
      mode(self, { dataset }) {
        vibrate();
        chosenNetwork = dataset['mode'] ?? '';
        self.showProblem('');
      },
    },
    onSubmit(self) {
      const connection = createWalletConnection(self.value('addr'), chosenNetwork);
      return typeof connection === 'string'
        ? self.showProblem(connection)
        : self.run(() => createWalletPortfolio(self.sheet, portfolio, connection));
    },
  });
  form.sheet.body.addEventListener('input', () => form.showProblem(''));
  return form.sheet;
}

// What the colours and symbols are called that workspaces and cards may have.
import { t } from '../base/i18n.ts';

/**
 * Keyed by the colour's stored id. The values are source texts for `t`, not yet what the person
 * reads.
 */
const COLORS: Readonly<Record<string, string>> = {
  gray: 'Cinza',
  blue: 'Azul',
  green: 'Verde',
  purple: 'Roxo',
  orange: 'Laranja',
  pink: 'Rosa',
  red: 'Vermelho',
  teal: 'Turquesa',
};

/**
 * Keyed by symbol id; ids with a dot need quotes. As with the colours, the values pass through
 * `t`.
 */
const SYMBOLS: Readonly<Record<string, string>> = {
  'building.2': 'Prédios',
  'building.columns': 'Banco',
  briefcase: 'Maleta',
  person: 'Pessoa',
  house: 'Casa',
  hammer: 'Martelo',
  'chart.bar': 'Gráfico',
  cart: 'Carrinho',
  'cross.case': 'Saúde',
  graduationcap: 'Formatura',
  leaf: 'Folha',
  bolt: 'Raio',
  cpu: 'Processador',
  cloud: 'Nuvem',
  'server.rack': 'Servidor',
  flask: 'Frasco',
  iphone: 'Celular',
  globe: 'Globo',
  'apple.terminal': 'Terminal',
  'app.badge': 'Aplicativo',
  seal: 'Selo',
  brain: 'Cérebro',
  sparkles: 'Brilho',
  ladybug: 'Joaninha',
  shippingbox: 'Caixa',
  'doc.text.magnifyingglass': 'Lupa',
  'wand.and.stars': 'Varinha mágica',
};

/**
 * An id without an entry is passed to `t` itself, so there is a text to show: `blue` asks for
 * Azul, but an unlisted `mauve` asks for mauve.
 */
export const colorName = (color: string): string => t(COLORS[color] ?? color);
export const symbolName = (symbol: string): string => t(SYMBOLS[symbol] ?? symbol);

/*
 * Draws the first page of the setup: a picture of a canvas with four small cards, each joined by a
 * cable to the glowing mark in the middle, above a greeting and two buttons. The cards are fixed
 * data in the coordinates of a 1040 by 400 stage, and both the cables and the card elements are
 * made from the same list. The stage does the fitting, so its fit is handed on as the page's
 * relayout. The buttons lead to the tools, or straight to the end.
 */
import { t } from '../base/i18n.ts';
import { drawn, h } from '../ui/element.ts';
import { setupIcon } from '../ui/icons.ts';
import type { Drawn, ScreenHost } from './host.ts';
import { cable, cables, glowingMark, LOOK, placed, setupButton, stage, type Look } from './parts.ts';

const WIDTH = 1040;
const HEIGHT = 400;
/**
 * The centre of the mark: halfway across the 1040 of the stage, and 20 below half its height.
 */
const MIDDLE = { x: 520, y: 220 };
const MARK = 92;
/** A card is higher than its lines by its tab. */
const TAB = 26;
/** Of the text and the buttons below. */
const REST = 250;

interface MiniCard {
  /**
   * In units of the stage. The height is that of the lines alone; miniCard adds the tab to it.
   */
  readonly frame: readonly [x: number, y: number, w: number, h: number];
  /**
   * Where the cable meets the card, on the edge that faces the mark. It is not derived from frame,
   * so both change together: the first card starts at 70, is 230 wide and has its end at 300.
   */
  readonly end: readonly [x: number, y: number];
  readonly title: string;
  /**
   * null gives a muted globe with no tint.
   */
  readonly look: Look | null;
  readonly lines: readonly string[];
  readonly dot?: 'running' | 'waiting';
}

/** What a canvas may look like after a while. */
const cards = (): MiniCard[] => [
  {
    frame: [70, 40, 230, 92],
    end: [300, 100],
    title: 'Claude Code',
    look: LOOK.claude,
    lines: [t('● Refatorando o login…'), t('✻ Lendo %@', 'src/auth/session.ts'), t('● 3 arquivos alterados')],
    dot: 'running',
  },
  {
    frame: [740, 30, 230, 92],
    end: [740, 90],
    title: 'Codex',
    look: LOOK.codex,
    lines: [t('› Rodando os testes'), t('✓ 128 passaram'), t('· 2 pulados')],
    dot: 'waiting',
  },
  {
    frame: [40, 300, 210, 80],
    end: [250, 330],
    title: t('servidor · api'),
    look: LOOK.server,
    lines: ['$ tail -f api.log', 'GET /health 200 4ms'],
    dot: 'running',
  },
  {
    frame: [790, 290, 200, 84],
    end: [790, 322],
    title: 'Portal',
    look: null,
    lines: ['localhost:3000', t('pronto em 412 ms')],
  },
];

function miniCard({ frame: [x, y, w, height], title, look, lines, dot }: MiniCard): HTMLElement {
  const el = placed(h('div', 'setup-mini'), x, y, w);
  const tab = h('div', 'setup-mini-tab');
  const icon = drawn(look ? 'tinted' : 'setup-muted', setupIcon(look?.icon ?? 'globe', 13));
  if (look) icon.style.setProperty('--tint', look.color);
  tab.append(icon, h('span', 'cut grow', title));
  if (dot) tab.append(h('i', `setup-dot ${dot}`));
  const body = h('div', 'setup-mini-body');
  body.style.height = `${height}px`;
  body.append(...lines.map((line) => h('div', 'cut', line)));
  // The body has the given height and the whole card has the tab besides: 92 makes 118.
  el.style.height = `${height + TAB}px`;
  el.append(tab, body);
  return el;
}

export function welcomePage(host: ScreenHost): Drawn {
  const shown = cards();
  const lines = shown.map(({ end: [x, y] }) => {
    // A cable leaves the mark on the side of its card. For an end at 300 it starts at 482, 238,
    // which lies within the square of the mark, 474 to 566 across and 174 to 266 down, so no gap
    // shows between them.
    const side = x < MIDDLE.x ? -38 : 38;
    return cable({ x: MIDDLE.x + side, y: MIDDLE.y + 18 }, { x, y });
  });
  const mark = placed(glowingMark(MARK), MIDDLE.x - MARK / 2, MIDDLE.y - MARK / 2);
  const picture = stage(WIDTH, HEIGHT, REST, cables(WIDTH, HEIGHT, lines.join('')), ...shown.map(miniCard), mark);
  // The cards are invented examples, which a screen reader would otherwise read out as if they
  // were real.
  picture.el.ariaHidden = 'true';

  const el = h('div', 'setup-page');
  const text = h('p', 'setup-text');
  text.append(
    t('Seus agentes de código num canvas só — neste computador e nos seus servidores.'),
    h('br'),
    t('Em dois minutos deixamos tudo pronto: ferramentas e contas.'),
  );
  const buttons = h('div', 'setup-buttons');
  buttons.append(
    setupButton(t('Já tenho tudo, pular'), 'secondary', 'skip', () => host.go('done')),
    setupButton(t('Começar'), 'primary', 'begin', () => host.go('tools'), { arrow: true }),
  );
  el.append(picture.el, h('h1', 'setup-title', t('Bem-vindo ao Kestrun')), text, buttons);
  return { el, relayout: picture.fit };
}

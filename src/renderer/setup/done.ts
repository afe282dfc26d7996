/*
 * Draws the last page of the setup: a title, a line on what is installed and signed in, and three
 * tiles that each lead straight into the work. Everything is derived from the host's status at the
 * moment of drawing, and clicks go back to the host as `quick()` or `finish()`. `readyAgent()`
 * serves the controller as well, so the first tile and the terminal that opens follow the same
 * rule. The picture is laid out at fixed places, and its `fit` is handed on as `relayout`.
 */
import type { CodingAgent } from '../../shared/coding-agents.ts';
import { toolName, type SetupStatus } from '../../shared/setup.ts';
import { currentLanguage, t } from '../base/i18n.ts';
import { h } from '../ui/element.ts';
import { onClick } from '../ui/forms.ts';
import type { Drawn, QuickStart, ScreenHost } from './host.ts';
import { cable, cables, glowingMark, iconTile, LOOK, placed, setupButton, stage, type Look } from './parts.ts';
import { shownAgents, shownTool } from './shown.ts';

/**
 * Three tiles of 240 at steps of 260 leave gaps of 20 and fill the width exactly: 2 × 260 + 240 =
 * 760. Change these numbers together.
 */
const WIDTH = 760;
const HEIGHT = 380;
const TILE = 240;
const STEP = 260;
/** Of the title above and the button below. */
const REST = 240;

/** The first agent that the person can open now. */
export function readyAgent(status: SetupStatus | null): CodingAgent | null {
  const isInstalled = (agent: CodingAgent) =>
    status?.tools.some(({ tool, state }) => tool === agent && state === 'installed') === true;
  // The order of `shownAgents()` decides, not that of the status. Before the engine has answered
  // nothing counts as installed, and the result is null.
  return shownAgents().find(isInstalled) ?? null;
}

export function summary(status: SetupStatus | null): string {
  if (!status) return '';
  const names = status.tools.filter(({ tool, state }) => state === 'installed' && shownTool(tool));
  const list = new Intl.ListFormat(currentLanguage(), { type: 'conjunction' });
  const installed = list.format(names.map(({ tool }) => toolName(tool)));
  const accounts = status.accounts.filter(({ state }) => state === 'signedIn').length;
  // Counts of zero give `false` and are filtered out. Two tools and one account give two parts
  // with a dot between them; nothing at all gives an empty text.
  const parts = [
    names.length === 1 && t('%@ instalado', installed),
    names.length > 1 && t('%@ instalados', installed),
    accounts === 1 && t('1 conta conectada'),
    accounts > 1 && t('%lld contas conectadas', accounts),
  ];
  return parts.filter(Boolean).join(' · ');
}

interface Tile {
  readonly kind: QuickStart;
  readonly look: Look;
  readonly title: string;
  readonly subtitle: string;
}

function tiles(agent: CodingAgent | null): Tile[] {
  return [
    {
      kind: 'agent',
      look: agent ? LOOK[agent] : { icon: 'terminal', color: 'var(--muted)' },
      title: agent ? t('Abrir o %@', toolName(agent)) : t('Abrir um terminal'),
      subtitle: t('numa pasta deste computador'),
    },
    {
      kind: 'server',
      look: LOOK.server,
      title: t('Conectar um servidor'),
      subtitle: t('por SSH, com as suas chaves'),
    },
    {
      kind: 'workspace',
      look: { icon: 'stack', color: 'var(--accent)' },
      title: t('Criar um workspace'),
      subtitle: t('um canvas por projeto'),
    },
  ];
}

function quickTile({ kind, look, title, subtitle }: Tile, index: number, host: ScreenHost): HTMLElement {
  // TILE serves twice: as the distance from the top, where the cables end, and as the width.
  const el = placed(h('button', 'setup-quick'), index * STEP, TILE, TILE);
  el.type = 'button';
  el.dataset.action = `quick-${kind}`;
  const top = h('div', 'setup-quick-top');
  top.append(iconTile(look, 40));
  if (kind !== 'server') top.append(h('kbd', '', host.keys(kind)));
  el.append(top, h('strong', '', title), h('span', 'setup-note', subtitle));
  onClick(el, () => host.quick(kind));
  return el;
}

export function donePage(host: ScreenHost): Drawn {
  const { status } = host;
  // The cables leave the mark at x 350, 380 and 410 and end at 120, 380 and 640, the middle of
  // each tile. The mark, 92 wide at 334, is centred on 380 too.
  const ends = [0, 1, 2].map((i) => cable({ x: 350 + i * 30, y: 130 }, { x: 120 + i * STEP, y: TILE }, { sway: 24 }));
  const mark = placed(glowingMark(), 334, 40);
  const quick = tiles(readyAgent(status)).map((tile, index) => quickTile(tile, index, host));
  const picture = stage(WIDTH, HEIGHT, REST, cables(WIDTH, HEIGHT, ends.join('')), mark, ...quick);

  const el = h('div', 'setup-page');
  const title = status?.person ? t('Tudo pronto, %@', status.person) : t('Tudo pronto');
  const open = setupButton(t('Abrir o Kestrun'), 'primary', 'finish', () => host.finish(), { arrow: true });
  el.append(h('h1', 'setup-title', title), h('p', 'setup-text', summary(status)), picture.el, open);
  return { el, relayout: picture.fit };
}

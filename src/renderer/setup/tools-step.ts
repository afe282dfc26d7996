// The step in which the person installs what they need, and watches it in the terminal beside.
import { toolName, type SetupTool, type SetupToolName } from '../../shared/setup.ts';
import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';
import { drawn, h } from '../ui/element.ts';
import { setupIcon } from '../ui/icons.ts';
import { markup } from '../ui/markup.ts';
import { tip } from '../ui/tip.ts';
import type { Drawn, ScreenHost } from './host.ts';
import { cable, footer, header, iconTile, LOOK, setupButton, spinner } from './parts.ts';
import { shownTool } from './shown.ts';

/**
 * The line under a tool's name. It turns into advice on installing by hand when the tool is
 * missing and cannot be installed from here; a failed tool keeps its usual line.
 */
const describe = ({ tool, state, installable }: SetupTool): string => {
  const isStuck = state === 'missing' && !installable;
  // For the agents whose advice is the same: the usual line, then the hint about the official
  // site. The codex and tmux cases have advice of their own and do without it.
  const agent = (text: string): string =>
    isStuck ? `${text} ${t('Não dá para instalar por aqui: o site oficial diz como.')}` : text;
  switch (tool) {
    case 'tmux':
      return isStuck
        ? t('Instale pelo gerenciador de pacotes da sua distribuição (apt, dnf ou pacman).')
        : t('Sessões vivas se o app fechar.');
    case 'claude':
      return agent(t('O agente da Anthropic.'));
    case 'codex':
      return isStuck
        ? t('O agente da OpenAI. Instala com o npm, que falta aqui: ele vem com o Node.js.')
        : t('O agente da OpenAI.');
    case 'cursor':
      return agent(t('O agente do Cursor, no terminal.'));
    case 'antigravity':
      return agent(t('O agente do Google, com os modelos Gemini.'));
  }
};

/**
 * What one line of the list needs. The app's own line goes by the key "kestrun" and has no
 * install, so it gets no button.
 */
interface Row {
  readonly key: SetupToolName | 'kestrun';
  readonly name: string;
  readonly detail: string;
  readonly tool: Omit<SetupTool, 'tool'>;
  readonly busy: boolean;
  /**
   * Left out where there is nothing to install; installButton checks for it.
   */
  install?(): void;
}

function pill(tone: string, icon: string, text: string): HTMLElement {
  const el = drawn(`setup-pill ${tone}`, setupIcon(icon, 13, { stroke: 2 }));
  el.append(h('span', '', text));
  return el;
}

/**
 * A null code stands for an installation that ended without the command being found; a number is
 * the code it ended with and appears in the text.
 */
function failed(code: number | null): HTMLElement {
  const el = pill('failed', 'warning', t('Não deu certo'));
  const why =
    code === null
      ? t('Instalado, mas não achei o comando.')
      : t('A instalação não terminou (código %@): veja o terminal.', code);
  tip(el, { title: why }, `${t('Não deu certo')}. ${why}`);
  return el;
}

/**
 * Answers a list so that the callers can spread it: empty when there is nothing to install or the
 * tool is not installable. While any run is going the button is there but disabled.
 */
function installButton({ key, busy, install, tool }: Row, label: string): HTMLElement[] {
  if (!install || !tool.installable) return [];
  return [setupButton(label, 'secondary small', `install-${key}`, install, { disabled: busy })];
}

/**
 * The right end of a row, by state. A failed or missing tool also gets a button, with "Tentar de
 * novo" or "Instalar" on it. An installed tool shows its version, or "Pronto" when that is null.
 */
function stateOf(row: Row): HTMLElement[] {
  const { state, version, code } = row.tool;
  switch (state) {
    case 'checking':
      return [spinner()];
    case 'installed':
      return [pill('done', 'check', version ?? t('Pronto'))];
    case 'installing':
      return [pill('busy', 'downCircle', t('Instalando…'))];
    case 'failed':
      return [failed(code), ...installButton(row, t('Tentar de novo'))];
    case 'missing':
      return [h('span', 'setup-note', t('não instalado')), ...installButton(row, t('Instalar'))];
  }
}

function toolRow(row: Row): HTMLElement {
  const el = h('li', 'setup-tool');
  // relayout finds the row again by this attribute, so it has to hold the same name as run.tool.
  el.dataset.tool = row.key;
  el.dataset.state = row.tool.state;
  const text = h('div', 'grow');
  text.append(h('strong', '', row.name), h('div', 'setup-note', row.detail));
  const state = h('div', 'setup-state');
  state.append(...stateOf(row));
  el.append(iconTile(LOOK[row.key], 40), text, state);
  return el;
}

/**
 * Builds the step from the host's present status and terminal, and answers relayout apart because
 * the cable can only be placed once the elements have been laid out. Without a status the list
 * holds just the app's own row.
 */
export function toolsStep(host: ScreenHost): Drawn {
  const { status, terminal } = host;
  // One run blocks the buttons of all rows, not just its own.
  const busy = status?.run?.running === true;
  // The app is plainly there, since it is drawing this, so its row has a fixed state.
  const own = { state: 'installed', version: null, code: null, installable: false } as const;
  const list = h('ul', 'setup-tools');
  list.append(
    toolRow({ key: 'kestrun', name: t('Kestrun instalado'), detail: host.installText, tool: own, busy }),
    ...(status?.tools ?? [])
      .filter(({ tool }) => shownTool(tool))
      .map((tool) =>
        toolRow({
          key: tool.tool,
          name: tool.tool === 'tmux' ? t('tmux · recomendado') : toolName(tool.tool),
          detail: describe(tool),
          tool,
          busy,
          install: () => host.install(tool.tool),
        }),
      ),
  );
  const area = h('div', 'setup-tools-area');
  // The cable has a layer of its own, so relayout can replace its content without touching the
  // rows or the terminal.
  const layer = h('div', 'setup-cables');
  area.append(layer, list);
  if (terminal) {
    terminal.setTitle(host.runTitle);
    // Appending moves the host's existing element here, so the emulator inside keeps what it has
    // shown.
    area.append(terminal.el);
  }

  const el = h('div', 'setup-main');
  const text = has('moreAgents')
    ? t(
        'Instale só os agentes que você usa: um já basta. Você vê tudo acontecendo no terminal ao lado, e pode instalar o resto depois.',
      )
    : t(
        'Instale só o que você usa: só o Claude, só o Codex ou os dois. Você vê tudo acontecendo no terminal ao lado, e pode instalar o resto depois.',
      );
  const password = t('Se alguma instalação pedir a sua senha, você digita no terminal: o Kestrun nunca vê.');
  el.append(
    header(t('Preparar este computador'), text),
    area,
    footer(
      password,
      'lock',
      () => host.go('welcome'),
      () => host.go('accounts'),
    ),
  );

  /** A cable leads from what is being installed to the terminal. */
  const relayout = () => {
    const { run } = status ?? {};
    // Becomes falsy when nothing is running, the run is for no tool, or the tool has no row; from
    // is then falsy too and no cable is drawn.
    const row = run?.running && run.tool && list.querySelector(`[data-tool=${run.tool}]`);
    const from = row && row.getBoundingClientRect();
    const to = terminal?.el.getBoundingClientRect();
    const { left, top, width, height } = area.getBoundingClientRect();
    // When the terminal stands below the list instead of to its right, there is no gap for a cable
    // to cross.
    const isBeside = from && to && to.left > from.right;
    // The rectangles count from the window and the drawing from the area, hence the subtractions.
    // With the area at 100, 50 and a row that ends at 500 and spans 200 to 260, the cable starts
    // at 400, 180. An empty body still replaces the drawing, which removes the cable of a finished
    // run.
    const body = isBeside
      ? cable(
          { x: from.right - left, y: (from.top + from.bottom) / 2 - top },
          { x: to.left - left, y: to.top + 14 - top },
          { sway: 18, width: 3 },
        )
      : '';
    layer.innerHTML = markup(`<svg width="${width}" height="${height}" aria-hidden="true">${body}</svg>`);
  };
  return { el, relayout };
}

// The step in which the person signs in to the agents that they have.
import type { CodingAgent } from '../../shared/coding-agents.ts';
import { accountLine, toolName, type SetupAccount } from '../../shared/setup.ts';
import { t } from '../base/i18n.ts';
import { drawn, h } from '../ui/element.ts';
import { setupIcon } from '../ui/icons.ts';
import type { Drawn, ScreenHost } from './host.ts';
import { footer, header, iconTile, LOOK, setupButton, spinner } from './parts.ts';
import { shownAgents } from './shown.ts';
import type { SetupTerminal } from './terminal.ts';

/**
 * Builds the sign-in step: a card for each agent that `shownAgents` gives, the terminal of a run
 * in progress, a note about servers and the footer. `accountsStep` reads the host's status and
 * makes a `Card` per agent, whose account state picks the box that `stateOf` returns. The buttons
 * in the cards only call the host, so a new state becomes visible when the step is built again.
 * What is remembered between builds is which terminals were already scrolled into view.
 */
const accountKind = (agent: CodingAgent): string => {
  switch (agent) {
    case 'claude':
      return t('Conta Claude (Pro ou Max) ou chave de API');
    case 'codex':
      return t('Conta ChatGPT (Plus, Pro ou Business) ou chave de API');
    case 'cursor':
      return t('Conta Cursor');
    case 'antigravity':
      return t('Conta Google (pessoal ou de empresa), chave de API ou service account do Google Cloud');
  }
};

/**
 * There is no default branch: under strict checks, an agent added to `CodingAgent` fails to
 * compile here until it has its own text.
 */
const signingInNote = (agent: CodingAgent): string => {
  switch (agent) {
    case 'claude':
      return t('Esperando você entrar na Claude…');
    case 'codex':
      return t('Esperando você entrar no ChatGPT…');
    case 'cursor':
      return t('Esperando você entrar no Cursor…');
    case 'antigravity':
      return t('Esperando você entrar com a conta Google…');
  }
};

/**
 * `append` turns the strings among the parts into text nodes, so they are not parsed as HTML.
 */
function line(className: string, ...parts: readonly (Node | string)[]): HTMLElement {
  const el = h('div', className);
  el.append(...parts);
  return el;
}

interface Card {
  readonly host: ScreenHost;
  readonly account: SetupAccount;
  /**
   * True while a run goes on, whichever agent it is for, so it disables installing, signing in and
   * swapping on all cards at once.
   */
  readonly busy: boolean;
  /** The agent itself is being installed. */
  readonly installing: boolean;
  /**
   * False as well when the status lists no tool for this agent.
   */
  readonly installable: boolean;
}

function missing({ host, account: { agent }, busy, installing, installable }: Card): HTMLElement {
  const title = drawn('setup-line', setupIcon('circleDashed', 16));
  title.append(t('Não instalado neste computador'));
  const note = t(
    'Tudo bem: o Kestrun funciona sem ele. Se um dia abrir o %@, oferecemos instalar e entrar na hora.',
    toolName(agent),
  );
  // A function, so the button is made only in the one case below that shows it.
  const install = () =>
    setupButton(t('Instalar agora'), 'secondary small', `install-${agent}`, () => host.install(agent), {
      icon: 'downToLine',
      disabled: busy,
    });
  // Progress comes before the offer: an agent that is being installed shows the spinner even if it
  // is installable too. With neither, the box holds just the title and the note.
  const way = installing ? [line('setup-line', spinner(), t('Instalando…'))] : installable ? [install()] : [];
  return line('setup-box dashed', title, h('div', 'setup-note', note), ...way);
}

function signedOut({ host, account: { agent }, busy }: Card): HTMLElement {
  const enter = setupButton(t('Entrar com o navegador'), 'primary', `signin-${agent}`, () => host.signIn(agent), {
    icon: 'upForwardApp',
    disabled: busy,
  });
  const note = t('Abre o site oficial para você entrar. Ao terminar, volte aqui: o Kestrun percebe sozinho.');
  return line('setup-enter', enter, h('div', 'setup-note', note));
}

function signingIn({ host, account: { agent } }: Card): HTMLElement {
  const note = t('Abrimos o navegador. Entre com a sua conta e volte: o Kestrun percebe sozinho.');
  // Cancelling is not tied to `busy`, or it would be blocked during the very run that it should
  // end. `cancelRun` takes no agent; the agent appears only in the button's name.
  return line(
    'setup-box waiting',
    line('setup-line', spinner(), h('strong', '', signingInNote(agent))),
    h('div', 'setup-note', note),
    setupButton(t('Cancelar'), 'secondary small', `cancel-${agent}`, () => host.cancelRun()),
  );
}

function signedIn({ host, account, busy }: Card): HTMLElement {
  const { agent } = account;
  const text = line('grow', h('strong', '', t('Conectado')), h('div', 'setup-note cut', accountLine(account)));
  // Swapping is simply another sign-in for the same agent, and so is disabled during a run like
  // the first one.
  const change = setupButton(t('Trocar'), 'ghost small', `swap-${agent}`, () => host.signIn(agent), { disabled: busy });
  return line('setup-box done', drawn('setup-check', setupIcon('check', 13, { stroke: 2.6 })), text, change);
}

function stateOf(card: Card): HTMLElement {
  switch (card.account.state) {
    case 'checking':
      return line('setup-line setup-note', spinner(), t('Conferindo…'));
    case 'notInstalled':
      return missing(card);
    case 'signedOut':
      return signedOut(card);
    case 'signingIn':
      return signingIn(card);
    case 'signedIn':
      return signedIn(card);
  }
}

function accountCard(card: Card): HTMLElement {
  const { agent, state } = card.account;
  const el = h('li', 'setup-account');
  // These become the attributes data-agent and data-state, which styles and selectors can use.
  Object.assign(el.dataset, { agent, state });
  const text = line('grow', h('strong', '', toolName(agent)), h('div', 'setup-note', accountKind(agent)));
  el.append(line('setup-account-head', iconTile(LOOK[agent], 42), text), stateOf(card));
  return el;
}

/**
 * Lives outside `accountsStep` because every build returns a new `relayout`, and the memory must
 * last longer than that. It holds the terminals weakly, so one that is dropped elsewhere can still
 * be collected.
 */
const seen = new WeakSet<SetupTerminal>();

/** Once: the person may want to read something else. */
function bringIntoView(terminal: SetupTerminal): void {
  if (seen.has(terminal)) return;
  seen.add(terminal);
  // With 'nearest' nothing moves when the terminal is already in full view.
  terminal.el.scrollIntoView({ block: 'nearest' });
}

export function accountsStep(host: ScreenHost): Drawn {
  const { status, terminal } = host;
  // A missing status or a missing run counts as not busy.
  const busy = status?.run?.running === true;
  const list = h('ul', 'setup-accounts');
  list.append(
    ...shownAgents().map((agent) => {
      const told = status?.accounts.find((one) => one.agent === agent);
      // An agent that the status does not mention is shown as being checked, so its card exists
      // from the first build and offers no button yet.
      const account: SetupAccount = told ?? { agent, state: 'checking', email: null, plan: null };
      const tool = status?.tools.find((one) => one.tool === agent);
      const installing = tool?.state === 'installing';
      return accountCard({ host, account, busy, installing, installable: tool?.installable === true });
    }),
  );
  const el = h('div', 'setup-main');
  const text = t(
    'Cada agente usa a sua própria conta. O login acontece no site oficial, no seu navegador — sua senha nunca passa pelo Kestrun.',
  );
  el.append(header(t('Entrar nas suas contas'), text), list);
  // A terminal that has finished is left out once no run is going on. During a run it stays, even
  // if its own state is no longer running.
  const shown = terminal && (busy || terminal.state === 'running') ? terminal : null;
  if (shown) {
    shown.setTitle(host.runTitle);
    el.append(shown.el);
  }
  const server = h('div', 'grow');
  const how = t(
    'Ao abrir um agente num servidor, ele mostra um link e um código: abra no celular ou aqui no computador.',
  );
  server.append(h('strong', '', t('Num servidor, sem navegador')), h('div', 'setup-note', how));
  const optional = t('Tudo opcional: o Kestrun pede o login quando você abrir o agente.');
  el.append(
    line('setup-server', iconTile(LOOK.server, 40), server),
    footer(
      optional,
      null,
      () => host.go('tools'),
      () => host.go('voice'),
    ),
  );
  // Scrolling is left to `relayout`, since the new element is not in the document yet when it is
  // returned.
  return { el, relayout: () => shown && bringIntoView(shown) };
}

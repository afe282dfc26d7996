// What the bar offers for one selected card.

import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';
import { withKeys } from '../base/shortcuts.ts';
import { button, separator } from '../ui/bar-button.ts';
import { h, listen } from '../ui/element.ts';
import { icon, maestroIcon, moreIcon, setupIcon, treeIcon } from '../ui/icons.ts';
import { CardIcon, cardIcon } from '../ui/icons/card-icons.ts';
import { markup } from '../ui/markup.ts';
import { revealTitle } from '../ui/reveal.ts';
import { chatFaceToggle, fileFaceToggle, wandTitle } from './faces.ts';
import type { ActionBarHost, ActionBarState } from './host.ts';
import { addFolderButton, focusButton } from './place-buttons.ts';

export function oneCardButtons(id: string, state: ActionBarState, host: ActionBarHost): HTMLElement[] {
  const all: HTMLElement[] = [
    button({
      action: 'rename',
      icon: icon('rename', 17, { stroke: 1.6 }),
      title: t('Renomear'),
      tip: 'rename',
      run: () => host.rename(id),
    }),
  ];
  if (state.nameByAI && host.nameByAI) {
    const { naming } = state.nameByAI;
    all.push(
      button({
        action: 'name-ai',
        icon: icon('sparkles', 17, { stroke: 1.6 }),
        title: t('Renomear com IA: um nome curto pelo que você escreveu'),
        tip: 'nameByAI',
        lit: naming,
        run: () => naming || host.nameByAI?.(id),
      }),
    );
  }
  if (state.cables) all.push(separator(), connectButton(id, state.links, host));
  if (state.fileFace && host.fileView) {
    all.push(
      separator(),
      fileFaceToggle(state.fileFace.editor, (editor) => host.fileView?.(id, editor)),
    );
  }
  if (state.chat && host.chatMode) {
    all.push(
      separator(),
      chatFaceToggle(state.chat.shows, (chat) => host.chatMode?.(id, chat)),
    );
  } else if (state.convert && host.convert) {
    all.push(separator(), convertButton(id, host));
  }
  if (state.terminal) {
    const buttons = terminalButtons(id, state, host);
    if (buttons.length > 0) all.push(separator(), ...buttons);
  }
  if (state.editor === 'tree' && host.editors) {
    all.push(
      separator(),
      editorButton(id, t('Abrir a pasta da árvore no VS Code ou no Cursor (num servidor, pelo Remote-SSH)'), host),
    );
  }
  if (state.reveal && host.reveal) {
    if (state.reveal === 'file' || state.editor !== 'tree') all.push(separator());
    all.push(
      button({
        action: 'reveal',
        icon: cardIcon(CardIcon.reveal, 17, 1.6),
        title: revealTitle(state.reveal),
        tip: state.reveal === 'file' ? 'revealFile' : 'revealTree',
        run: () => host.reveal?.(id),
      }),
    );
  }
  addFolderButton(all, state.folder, host);
  all.push(separator(), focusButton(id, state.lifted, host));
  return all;
}

/** A press with the pointer pulls a cable at once; the keyboard starts one that follows the pointer. */
function connectButton(id: string, links: number, host: ActionBarHost): HTMLElement {
  const el = button({
    action: 'connect',
    icon: icon('branch', 17, { stroke: 1.6 }),
    title: t('Ligar a outro cartão (Ctrl⇧L)'),
    tip: 'connect',
    run: () => {},
  });
  el.classList.add('ab-connect');
  if (links > 0) el.append(h('span', 'links', String(links)));
  listen(el, 'pointerdown', (event) => {
    if (event.button !== 0) return;
    event.preventDefault();
    host.connectGesture(id, event);
  });
  listen(el, 'click', (event) => event.detail === 0 && host.connect(id));
  return el;
}

function terminalButtons(id: string, state: ActionBarState, host: ActionBarHost): HTMLElement[] {
  const all: HTMLElement[] = [];
  if (host.duplicate) {
    const title = t('Duplicar (⌘D): outro terminal no mesmo servidor e pasta, com o mesmo programa');
    all.push(
      button({
        action: 'duplicate',
        icon: moreIcon('duplicate', 17, { stroke: 1.6 }),
        title: withKeys(title),
        tip: 'duplicate',
        run: () => host.duplicate?.(id),
      }),
    );
  }
  if (state.tree && host.fileTree) {
    const title = t('Árvore de arquivos da pasta do terminal, ao lado e ligada a ele (⇧⌘E)');
    all.push(
      button({
        action: 'tree',
        icon: treeIcon('folderPlus', 17, { stroke: 1.6 }),
        title: withKeys(title),
        tip: 'treeBeside',
        run: () => host.fileTree?.(id),
      }),
    );
  }
  if (state.shellBeside && host.shellBeside) {
    const title = t(
      'Shell ao lado (⌥⌘T): na mesma máquina e pasta, ligado a este cartão; o agente roda comandos nele e você vê',
    );
    all.push(
      button({
        action: 'shell-beside',
        icon: moreIcon('terminalPlus', 17, { stroke: 1.6 }),
        title: withKeys(title),
        tip: 'shellBeside',
        run: () => host.shellBeside?.(id),
      }),
    );
  }
  if (state.editor === 'terminal' && host.editors) {
    const title = t('Abrir a pasta do terminal no VS Code ou no Cursor (num servidor, pelo Remote-SSH)');
    all.push(editorButton(id, title, host));
  }
  if (state.wand && host.maestro) {
    const { on } = state.wand;
    all.push(
      button({
        action: 'maestro',
        icon: maestroIcon('wand', 17, { stroke: 1.6 }),
        title: wandTitle(on),
        tip: on ? 'stopMaestro' : 'makeMaestro',
        pressed: on,
        run: () => host.maestro?.(id),
      }),
    );
  }
  return all;
}

function editorButton(id: string, title: string, host: ActionBarHost): HTMLElement {
  return button({
    action: 'editor',
    icon: moreIcon('code', 17, { stroke: 1.6 }),
    title,
    tip: 'editor',
    run: (el) => host.editors?.(id, el.getBoundingClientRect()),
  });
}

function convertButton(id: string, host: ActionBarHost): HTMLElement {
  const el = h('button', 'ab-convert');
  el.dataset.action = 'convert';
  el.innerHTML = markup(setupIcon('wandStars', 15, { stroke: 1.5 }));
  el.append(t('Converter'));
  el.title = withKeys(
    has('maestro')
      ? t(
          'Este agente foi aberto fora do Kestrun: converter reabre a mesma conversa com alertas, chat (⌘J), retomada e Maestro',
        )
      : t(
          'Este agente foi aberto fora do Kestrun: converter reabre a mesma conversa com alertas, chat (⌘J) e retomada',
        ),
  );
  listen(el, 'click', () => host.convert?.(id));
  return el;
}

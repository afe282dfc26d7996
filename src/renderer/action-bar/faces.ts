// The switches between the two faces of a card: an agent's chat and its terminal, a file and its text editor.

import { t } from '../base/i18n.ts';
import { withKeys } from '../base/shortcuts.ts';
import { h, listen } from '../ui/element.ts';
import { boardIcon, icon, moreIcon } from '../ui/icons.ts';
import { drawing } from '../ui/icons/drawing.ts';
import { markup } from '../ui/markup.ts';
import { tip } from '../ui/tip.ts';
import { TIPS } from '../ui/tips.ts';

/** A pencil over a base line. */
export const TEXT_EDITOR_ICON = drawing(
  '<path d="M4 21h16M15.5 3.9a1.9 1.9 0 0 1 2.7 2.7L9 15.8l-3.6.9.9-3.6z"/>',
  16,
  { stroke: 1.6 },
);

export const wandTitle = (isMaestro: boolean): string =>
  isMaestro
    ? t('Deixar de ser Maestro: o agente para de montar times; os recrutas continuam')
    : t('Tornar Maestro: o agente decide quando dividir o trabalho em outros agentes (e é avisado agora)');

interface Face {
  name: string;
  icon: string;
  tip: keyof typeof TIPS;
  title?: string;
  lit: boolean;
  pick(): void;
}

function faceToggle(action: string, faces: readonly Face[]): HTMLElement {
  const el = h('span', 'ab-faces');
  el.dataset.action = action;
  for (const { name, icon: drawing, tip: entry, title, lit, pick } of faces) {
    const face = h('button', lit ? 'ab-face lit' : 'ab-face');
    face.dataset.face = name;
    face.innerHTML = markup(drawing);
    face.setAttribute('aria-pressed', String(lit));
    tip(face, TIPS[entry](), title);
    listen(face, 'click', (event) => {
      event.preventDefault();
      if (!lit) pick();
    });
    el.append(face);
  }
  return el;
}

/** The switch between an agent's chat and its terminal. */
export function chatFaceToggle(shows: boolean, pick: (chat: boolean) => void): HTMLElement {
  return faceToggle('chat-toggle', [
    {
      name: 'chat',
      icon: moreIcon('chat', 16, { stroke: 1.6 }),
      tip: 'asChat',
      title: withKeys(t('Ver como chat (⌘J): a mesma conversa, no chat do Kestrun')),
      lit: shows,
      pick: () => pick(true),
    },
    {
      name: 'terminal',
      icon: icon('terminal', 16, { stroke: 1.6 }),
      tip: 'asTerminal',
      title: withKeys(t('Ver como terminal (⌘J): a mesma conversa, na interface do agente')),
      lit: !shows,
      pick: () => pick(false),
    },
  ]);
}

/** The switch between a text file's card and its editor. */
export function fileFaceToggle(editor: boolean, pick: (editor: boolean) => void): HTMLElement {
  return faceToggle('file-face', [
    {
      name: 'file',
      icon: boardIcon('doc', 16, { stroke: 1.6 }),
      tip: 'asFile',
      lit: !editor,
      pick: () => pick(false),
    },
    { name: 'editor', icon: TEXT_EDITOR_ICON, tip: 'asEditor', lit: editor, pick: () => pick(true) },
  ]);
}

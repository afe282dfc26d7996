import { NoteCard } from '../notes/card.ts';
import { TerminalCard } from '../terminals/card.ts';
import type { Stop } from '../voice/keys.ts';
import { cursorRect } from '../voice/terminal-surface.ts';
import type { WindowParts } from '../window/parts.ts';

export function voiceReaders({ canvas, extras }: WindowParts) {
  const hub = () => extras.now?.voice;
  return {
    /** Null until that part of the window has loaded. */
    voice: () => {
      const now = hub();
      if (!now) return null;
      const { voice, overlay, button } = now;
      const { phase, problem, target, level, deliveries, aim, polishRect } = voice;
      const { text, committed, interim } = voice.transcript;
      const shown = { frames: overlay.frames, shown: !overlay.el.hidden, button: !button.hidden };
      return structuredClone({
        ...{ phase, problem, target, level, deliveries, aim, polishRect, ...shown },
        ...{ text, committed, interim },
      });
    },
    micRect: (id: string) => {
      const mic = canvas.current?.cards.get(id)?.el.querySelector('.card-mic');
      return mic ? (mic.getBoundingClientRect().toJSON() as unknown) : null;
    },
    /** Where the text cursor is, at which the figure in the corner aims. */
    voiceCaret: (id: string) => {
      const card = canvas.current?.cards.get(id);
      if (card instanceof TerminalCard) return cursorRect(card);
      return card instanceof NoteCard ? (card.editor?.dictation.caretRect() ?? null) : null;
    },
    voiceStart: (id: string) => hub()?.voice.start(id, 'card'),
    voiceMic: (id: string) => hub()?.voice.micTapped(id),
    voiceStop: (how: Stop = 'pause') => hub()?.voice.stop(how),
    voiceCancel: () => hub()?.voice.cancel(),
  };
}

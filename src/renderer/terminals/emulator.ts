// The emulator as every terminal of the window has it: its look, its links, and the one way to the clipboard that
// programs have.

import { Terminal } from '@xterm/xterm';
import { t } from '../base/i18n.ts';
import { native } from '../base/native.ts';
import { clipboardWrite } from './clipboard.ts';
import { currentTheme, TERM_FAMILY } from './look.ts';
import { linkProvider } from './open-links.ts';
import { LinePacker } from './packed-lines.ts';
import {
  calmScrollBar,
  cutFullScreen,
  limitSteps,
  makeScrollBarWith,
  printPlainFast,
  sendTextAtOnce,
  shareMeasuring,
  shareParseBuffer,
  shareWidths,
} from './private.ts';
import { emulatorDocument, scrollBarDocument } from './styles.ts';

export interface EmulatorOptions {
  readonly cols: number;
  readonly rows: number;
  readonly fontSize: number;
  readonly scrollback: number;
  readonly disableStdin?: boolean;
  /** The hyperlinks that programs write may lead to files too. */
  readonly fileLinks: boolean;
  /** A click on a link, whatever keys were held. */
  openLink(text: string, event: MouseEvent): void;
}

export function makeEmulator({ fileLinks, openLink, ...options }: EmulatorOptions): Terminal {
  const term = new Terminal({
    ...options,
    fontFamily: TERM_FAMILY,
    lineHeight: 1,
    theme: currentTheme(),
    cursorBlink: false,
    customGlyphs: true,
    linkHandler: { activate: (event, text) => openLink(text, event), allowNonHttpProtocols: fileLinks },
    documentOverride: emulatorDocument,
  });
  makeScrollBarWith(term, scrollBarDocument);
  shareParseBuffer(term);
  limitSteps(term);
  printPlainFast(term);
  cutFullScreen(term);
  term.loadAddon(new LinePacker());
  term.registerLinkProvider(linkProvider(term, openLink));
  term.parser.registerOscHandler(52, (data) => {
    const text = clipboardWrite(data);
    // what nobody looks at may not change what the person pastes next
    if (text !== undefined && term.textarea === document.activeElement) native().writeClipboard(text, true);
    return true;
  });
  return term;
}

/** Puts it into the page. */
export function openEmulator(term: Terminal, parent: HTMLElement): void {
  term.open(parent);
  term.textarea!.ariaLabel = t('Terminal');
  sendTextAtOnce(term);
  calmScrollBar(term);
  shareMeasuring(term);
  shareWidths(term);
}

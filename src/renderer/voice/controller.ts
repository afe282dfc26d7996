// What the window asks of the voice: dictating into its cards, and polishing a text that is there already.
import type { Frame } from '../../shared/frame.ts';
import { report } from '../../shared/report.ts';
import type { GeminiError, PolishRequest } from '../../shared/voice/polish.ts';
import { polishModels } from '../../shared/voice/settings.ts';
import { trim } from '../../shared/voice/text.ts';
import { wordDiff } from '../../shared/voice/word-diff.ts';
import { t } from '../base/i18n.ts';
import { Dictation } from './dictation.ts';
import { notPolished, polishProblem } from './problems.ts';
import type { VoiceTarget } from './target.ts';

/** How long a polish waits for the voice to come to rest. */
const POLISH_WAIT_MS = 20_000;
const POLISH_CHECK_MS = 50;
const IDLE_CHECK_MS = 1000;
/** How long success shows. */
const READY_MS = 700;

/** `added`: the words that polishing put in, in reading order. */
export type PolishOutcome = { text: string; added: string[] } | { error: string };
type Done = (outcome: PolishOutcome) => void;

export type MicState = 'listening' | 'closing' | 'none';

const destinationOf = ({ kind }: VoiceTarget): PolishRequest['destination'] => (kind === 'chat' ? 'agentChat' : kind);

export class VoiceController extends Dictation {
  /** A card's microphone, which also ends the dictation into that card. */
  micTapped(node: string): void {
    if (this.phase === 'idle') void this.start(node, 'card').catch(report);
    else if (node === this.target?.node) this.stop('pause');
  }

  /** Into another application. It pauses by itself when no words come for long. */
  async startTarget(target: VoiceTarget): Promise<void> {
    if (this.phase !== 'idle' || !(await this.ready())) return;
    this.begin(target, 'anywhere');
    const { flow } = this;
    const watch = setInterval(() => {
      const { miniIdle } = this.host.settings();
      const isIdle = miniIdle > 0 && performance.now() - this.lastWords > miniIdle * 1000;
      if (flow !== this.flow || !this.isListening) clearInterval(watch);
      else if (isIdle && this.phase === 'listening') this.stop('pause');
    }, IDLE_CHECK_MS);
  }

  startForSelection(): void {
    if (this.isListening) {
      this.stop('pause');
      return;
    }
    const node = this.host.selectionTarget();
    if (node !== null) void this.start(node, 'global').catch(report);
    else this.host.notice(t('Selecione um terminal, um chat ou uma nota para falar com ele.'));
  }

  /** The chat page took a key while the voice wrote into its message box. */
  pageStopped(node: string, how: string): void {
    if (node !== this.target?.node) return;
    if (how === 'send') this.stop('send', true);
    else if (how === 'cancel') this.stop('cancel');
    else this.stop('pause', how === 'key');
  }

  /** How a card's microphone shows the voice. */
  cardState(node: string): MicState {
    if (node !== this.target?.node) return 'none';
    if (this.isListening) return 'listening';
    return this.phase === 'closing' || this.phase === 'sending' ? 'closing' : 'none';
  }

  /** Has a text of the target polished. The caller puts the answer in its place. */
  polishSelection(target: VoiceTarget, text: string, rect: Frame, done: Done): void {
    if (trim(text) === '') {
      done({ error: notPolished() });
      return;
    }
    if (this.phase === 'idle') {
      void this.polish(target, text, rect, done).catch(report);
      return;
    }
    this.stop('pause');
    const deadline = Date.now() + POLISH_WAIT_MS;
    const timer = setInterval(() => {
      const isIdle = this.phase === 'idle';
      if (!isIdle && Date.now() < deadline) return;
      clearInterval(timer);
      if (isIdle) this.polishSelection(target, text, rect, done);
      else done({ error: notPolished() });
    }, POLISH_CHECK_MS);
  }

  private async polish(target: VoiceTarget, text: string, rect: Frame, done: Done): Promise<void> {
    const { host } = this;
    const hasKey = await host.hasKey();
    if (!hasKey || this.phase !== 'idle') {
      done({ error: notPolished() });
      if (!hasKey) host.askForKey();
      return;
    }
    const flow = ++this.flow;
    this.target = target;
    this.origin = 'card';
    this.polishRect = this.writing.aim = rect;
    this.enter('polishing');
    const settings = host.settings();
    const { intensity, instructions, thinking } = settings;
    const vocabulary = this.vocabulary(target);
    const request = { text, destination: destinationOf(target), vocabulary, intensity, instructions };
    const answer = await host.polish(request, polishModels(settings), thinking);
    if (flow !== this.flow) return;
    if ('ok' in answer) this.polished(text, answer.ok.text, done);
    else this.notPolished(answer.error, done);
  }

  private polished(before: string, text: string, done: Done): void {
    const { flow } = this;
    const added = wordDiff(before, text).filter(({ kind }) => kind === 'added');
    done({ text, added: added.map((word) => word.text) });
    this.enter('ready');
    setTimeout(() => flow === this.flow && this.phase === 'ready' && this.rest(), READY_MS);
  }

  private notPolished(error: GeminiError, done: Done): void {
    done({ error: polishProblem(error) });
    this.rest();
  }

  /** The polish is over. The aim stays: the figure flies home by way of the polished text. */
  private rest(): void {
    this.polishRect = null;
    this.target = null;
    this.enter('idle');
  }
}

// What the person can set of a Claude Code that runs.
import { fieldsOf, type Fields } from '../../../shared/validate.ts';
import { shownChoices, ULTRACODE, type Choices } from '../../agents/choices.ts';
import type { PageState } from '../page-state.ts';
import type { Control } from './control.ts';

/** For what only newer ones know. */
const EXTRA_MS = 5000;

const FLAGS = 'apply_flag_settings';

export class ClaudeSettings {
  private readonly control: Control;
  private readonly page: PageState;

  constructor(control: Control, page: PageState) {
    this.control = control;
    this.page = page;
  }

  /** Answers what only a new start brings. Whatever is sent to the agent afterwards comes after all of it. */
  async choose({ model, effort, mode, fast }: Choices): Promise<Choices> {
    const changes = [
      model !== undefined && this.change('set_model', { model }, { model }),
      mode !== undefined && this.change('set_permission_mode', { mode }, { mode }),
      fast !== undefined && this.change(FLAGS, { settings: { fastMode: fast } }, { fast }),
    ];
    const level = effort === ULTRACODE ? { ultracode: true } : { effortLevel: effort, ultracode: false };
    const left = effort !== undefined && this.change(FLAGS, { settings: level }, { effort }).catch(() => ({ effort }));
    await Promise.all(changes);
    return (await left) || {};
  }

  private async change(subtype: string, fields: Fields, chosen: Choices): Promise<void> {
    await this.control.ask(subtype, fields);
    this.page.tell(shownChoices(chosen, this.page.info));
  }

  /** What the page says of permissions must hold, also before the agent tells it with its first turn. */
  async readMode(chosen: string | undefined): Promise<void> {
    const settings = await this.control.ask('get_settings', {}, EXTRA_MS).catch(() => null);
    const { effort, ultracodeAvailable } = fieldsOf(settings?.applied);
    if (typeof effort === 'string') this.page.tell({ effort });
    if (ultracodeAvailable === true) this.page.tell({ ultracodeAvailable });
    if (chosen !== undefined) return this.page.tell({ permissionMode: chosen });
    const { defaultMode } = fieldsOf(fieldsOf(settings?.effective).permissions);
    if (settings) return this.page.tell({ permissionMode: typeof defaultMode === 'string' ? defaultMode : 'default' });
    await this.choose({ mode: 'default' }).catch(() => {});
  }
}

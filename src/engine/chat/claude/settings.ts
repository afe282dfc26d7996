// What the person can set of a Claude Code that runs.
import { fieldsOf } from '../../../shared/validate.ts';
import { ULTRACODE, type Choices } from '../../agents/choices.ts';
import type { PageState } from '../page-state.ts';
import type { Control } from './control.ts';

/** For what only newer ones know. */
const EXTRA_MS = 5000;

export class ClaudeSettings {
  private readonly control: Control;
  private readonly page: PageState;

  constructor(control: Control, page: PageState) {
    this.control = control;
    this.page = page;
  }

  /** Answers what only a new start brings. */
  async choose({ model, effort, mode, fast }: Choices): Promise<Choices> {
    if (model !== undefined) {
      await this.control.ask('set_model', { model });
      this.page.tell({ model, currentModel: this.page.info.models?.find(({ value }) => value === model)?.value });
    }
    if (mode !== undefined) {
      await this.control.ask('set_permission_mode', { mode });
      this.page.tell({ permissionMode: mode });
    }
    if (fast !== undefined) {
      await this.control.ask('apply_flag_settings', { settings: { fastMode: fast } });
      this.page.tell({ fastMode: fast ? 'on' : 'off' });
    }
    if (effort === undefined) return {};
    const ultracode = effort === ULTRACODE;
    const settings = ultracode ? { ultracode } : { effortLevel: effort, ultracode };
    const isSet = await this.control.ask('apply_flag_settings', { settings }).catch(() => null);
    if (!isSet) return { effort };
    this.page.tell({ ultracode, ...(!ultracode && { effort }) });
    return {};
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

/*
 * Builds the row at the foot of a portal's card: a machine button, a profile button and a hint
 * beside them. No choice is stored here. `chosen` is asked again at each click and at each `show`,
 * and a pick in a menu goes out through the `set` callbacks alone. So the labels stay as they were
 * after a pick until the owner calls `show` again.
 */
import { report } from '../../shared/report.ts';
import type { Target } from '../../shared/target.ts';
import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';
import { native } from '../base/native.ts';
import { machineTarget, machineValue } from '../machines/choices.ts';
import { h } from '../ui/element.ts';
import { onClick } from '../ui/forms.ts';
import { showMenu, withGroupHeaders, type MenuEntry } from '../ui/menu.ts';
import { tip } from '../ui/tip.ts';
import type { PortalHost } from './host.ts';
import { manageProfiles } from './profiles.ts';

interface Chosen {
  target: Target;
  profile: string | null;
}

/** The foot of a portal: the machine whose addresses it opens, and the profile whose logins it has. */
export class FootChoices {
  readonly el = h('div', 'card-foot pt-foot');
  readonly machine = h('button', 'pt-label cut');
  readonly profile = h('button', 'pt-label cut');
  readonly hint = h('span', 'pt-hint cut grow moves-card');
  private readonly host: PortalHost;
  private readonly chosen: () => Chosen;

  constructor(
    host: PortalHost,
    chosen: () => Chosen,
    set: { target(target: Target): void; profile(profile: string | null): void },
  ) {
    this.host = host;
    this.chosen = chosen;
    const { machine, profile } = this;
    machine.type = profile.type = 'button';
    machine.name = 'machine';
    profile.name = 'profile';
    tip(machine, { title: t('Máquina'), line: t('localhost é o desta máquina') });
    tip(profile, { title: t('Perfil'), line: t('Os portais de um perfil dividem os logins') });
    onClick(machine, () => {
      // The target becomes the same kind of value that the host's choices carry, so that `===` can
      // find the entry to check. `machineTarget` turns a picked value back into a target.
      const current = machineValue(chosen().target);
      const entries = withGroupHeaders(host.machines(), ({ label, value }) => ({
        label,
        checked: value === current,
        run: () => set.target(machineTarget(value)),
      }));
      showMenu(entries, { at: machine.getBoundingClientRect(), name: 'portal-machine' });
    });
    onClick(profile, () => this.chooseProfile(set.profile));
    this.el.append(machine, profile, this.hint);
  }

  show(hint: string): void {
    const { profile, target } = this.chosen();
    this.machine.textContent = this.host.machineName(target);
    // Without the feature only this button goes; the machine and the hint stay.
    this.profile.hidden = !has('portalProfiles');
    // A null profile, and also an id for which the host finds no name, both read as the portal's
    // own logins.
    this.profile.textContent = (profile && this.host.profiles.name(profile)) || t('Só deste portal');
    this.hint.textContent = hint;
  }

  /** The logins that a portal had go along when it first gets a profile. */
  async moveCookies(node: string, before: string | null, next: string | null): Promise<void> {
    // Only the step from null to a profile moves cookies. From one profile to another, or back to
    // null, nothing is moved. A failure is reported and not thrown, so the caller's await still
    // ends normally.
    if (before === null && next !== null) await native().portalMoveCookies(node, next).catch(report);
  }

  private chooseProfile(choose: (profile: string | null) => void): void {
    const { profiles } = this.host;
    const current = this.chosen().profile;
    const entry = (label: string, id: string | null) => ({ label, checked: current === id, run: () => choose(id) });
    const create = async () => {
      // Without an id nothing is chosen, and the portal keeps the profile it had.
      const id = await profiles.create();
      if (id) choose(id);
    };
    const entries: MenuEntry[] = [
      entry(t('Só deste portal'), null),
      ...profiles.list.map(({ id, name }) => entry(name, id)),
      'separator',
      { label: t('Novo perfil…'), run: () => void create().catch(report) },
      { label: t('Gerenciar perfis…'), run: () => manageProfiles(profiles) },
    ];
    showMenu(entries, { at: this.profile.getBoundingClientRect(), name: 'portal-profile' });
  }
}

// The named profiles: portals of one share their logins.
import { report } from '../../shared/report.ts';
import { Signal } from '../../shared/signal.ts';
import { arr, obj, str } from '../../shared/validate.ts';
import type { EngineApi } from '../base/engine-api.ts';
import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';
import { native } from '../base/native.ts';
import { h } from '../ui/element.ts';
import { button, iconButton } from '../ui/forms.ts';
import { icon } from '../ui/icons.ts';
import { askText, confirm, Sheet } from '../ui/sheet.ts';
import type { Toast } from '../ui/toasts.ts';

export interface PortalProfile {
  readonly id: string;
  readonly name: string;
}

const parseProfiles = (value: unknown): PortalProfile[] =>
  arr(obj(value, 'profiles').profiles, 'profiles').map((item) => {
    const { id, name } = obj(item, 'profile');
    return { id: str(id, 'profile.id'), name: str(name, 'profile.name') };
  });

/**
 * Holds a copy of the engine's list. Nothing is changed in it directly: create, rename and remove
 * go through `ask`, which loads the list anew after each accepted request, and `changed` tells
 * whoever draws it.
 */
export class PortalProfiles {
  list: readonly PortalProfile[] = [];
  readonly changed = new Signal<void>();
  private readonly api: EngineApi;
  private readonly toast: Toast;

  constructor(api: EngineApi, toast: Toast) {
    this.api = api;
    this.toast = toast;
  }

  /**
   * Null for an id that is not in the list, which is also so for every id before the first load.
   */
  name(id: string): string | null {
    return this.list.find((profile) => profile.id === id)?.name ?? null;
  }

  receive(payload: unknown): void {
    // Parsed before anything is told: if the parser throws, the old list stays and `changed` does
    // not fire.
    this.list = parseProfiles(payload);
    this.changed.emit();
  }

  async load(): Promise<void> {
    if (!has('portalProfiles')) return;
    const reply = await this.api.request('portal.profiles.list', {});
    // An error in the reply leaves the list as it was.
    if ('ok' in reply) this.receive(reply.ok);
  }

  /** Answers the new profile's id, or null when the person changed their mind. */
  async create(): Promise<string | null> {
    const name = await askText({ title: t('Novo perfil'), confirm: t('Criar'), name: 'new-profile', icon: ICON });
    if (!name) return null;
    const made = (await this.ask('create', { name })) as { id?: unknown } | null;
    // A refusal gives null here too, and so does an answer whose id is no string.
    return typeof made?.id === 'string' ? made.id : null;
  }

  async rename({ id, name: old }: PortalProfile): Promise<void> {
    const name = await askText({ title: t('Renomear'), value: old, name: 'rename-profile' });
    // A cancelled, empty or unchanged name sends no request.
    if (name && name !== old) await this.ask('rename', { id, name });
  }

  async remove({ id, name }: PortalProfile): Promise<void> {
    const sure = await confirm({
      title: t('Excluir o perfil “%@”?', name),
      message: t('Os logins dele são apagados. Os portais que o usam voltam a ter cookies próprios.'),
      confirm: t('Excluir'),
      danger: true,
      name: 'delete-profile',
    });
    // The engine goes first: if it refuses, the profile remains and its logins must remain with
    // it. Only an accepted deletion goes on to forget them.
    if (sure && (await this.ask('delete', { id }))) await native().portalForget(id, true);
  }

  /** Null: it was refused, which the person has read. */
  private async ask(what: 'create' | 'rename' | 'delete', params: object): Promise<unknown> {
    const reply = await this.api.request(`portal.profiles.${what}`, params);
    if ('err' in reply) {
      this.toast(reply.err.msg, 'error');
      return null;
    }
    // Loaded before answering, so that a caller given a new id can already look up its name,
    // unless that load is answered with an error.
    await this.load();
    // An accepted request may carry no value. The empty object keeps it apart from null, which
    // means refused; without it `remove` would skip forgetting the logins.
    return reply.ok ?? {};
  }
}

const ICON = icon('users', 20, { stroke: 1.6 });

/** The sheet that manages them. */
export function manageProfiles(profiles: PortalProfiles): void {
  // Whatever the work comes to, even a cancelled question, the sheet is opened anew after it. Work
  // that throws is reported instead, and the sheet is not opened again.
  const again = (work: Promise<unknown>) => void work.then(() => manageProfiles(profiles)).catch(report);
  const sheet = new Sheet({
    icon: ICON,
    title: t('Perfis dos portais'),
    subtitle: t('Os portais de um perfil dividem os logins; cada perfil fica à parte dos outros.'),
    width: 480,
    name: 'portal-profiles',
    // `stop` is declared further down, so it is wrapped in a function and read only at closing;
    // passing it directly would fail here.
    onClose: () => stop(),
  });
  const row = (profile: PortalProfile) => {
    const el = h('div', 'pt-profile');
    const { name } = profile;
    el.append(
      h('span', 'cut grow', name),
      iconButton(
        icon('rename', 15),
        { title: t('Renomear “%@”', name) },
        () => again(profiles.rename(profile)),
        'rename',
      ),
      iconButton(
        icon('trash', 15),
        { title: t('Excluir “%@”', name) },
        () => again(profiles.remove(profile)),
        'delete',
      ),
    );
    return el;
  };
  const draw = () => {
    const rows = profiles.list.map(row);
    const empty = h('div', 'pt-no-profiles', t('Ainda não há perfis: cada portal tem seus próprios logins.'));
    sheet.body.replaceChildren(...(rows.length > 0 ? rows : [empty]));
  };
  // The list can also change through `receive` while the sheet is open, so the rows follow the
  // signal until it closes.
  const stop = profiles.changed.on(draw);
  draw();
  const add = button(t('Novo perfil…'), 'secondary', () => again(profiles.create()), 'new-profile');
  sheet.footerLeft.append(add);
  sheet.footerRight.append(button(t('Fechar'), 'secondary', () => sheet.close(), 'close'));
  sheet.open(add);
}

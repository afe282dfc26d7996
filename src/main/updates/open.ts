// Decides whether this copy keeps itself up to date, and joins the updater to the pages' requests.
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { UpdateState } from '../../shared/updates.ts';
import type { IpcGuard } from '../ipc-guard.ts';
import { feedURL } from './feed.ts';
import { dropOlderVersions } from './install-windows.ts';
import { dropOldVersions } from './install.ts';
import { Updates, type UpdatesOptions } from './updates.ts';

export interface UpdateNeeds extends Pick<UpdatesOptions, 'version' | 'keys' | 'quit' | 'moved' | 'log'> {
  /** Why no copy like this one ever looks. */
  disabled: string | null;
  packaged: boolean;
  /** Where the package says what it is. */
  resources: string;
  userData: string;
  env: Readonly<Record<string, string | undefined>>;
  platform: string;
  send(state: UpdateState): void;
}

/** The updater's options, or why there is no updater. */
export function updatesOf(needs: UpdateNeeds): UpdatesOptions | string {
  const { disabled, env, keys, log, moved, packaged, platform, quit, resources, userData, version } = needs;
  const read = (name: string): string => {
    const file = join(resources, name);
    return existsSync(file) ? readFileSync(file, 'utf8').trim() : '';
  };
  if (disabled) return disabled;
  if (!packaged) return 'app de desenvolvimento';
  if (env.KEST_NO_UPDATES === '1') return 'KEST_NO_UPDATES=1';
  if (platform !== 'linux' && platform !== 'win32') return 'sem atualização em darwin';
  if (env.PORTABLE_EXECUTABLE_FILE) return 'versão portátil';
  const feed = feedURL(env, read('app-update.yml'));
  if (!feed) return 'sem o endereço das atualizações (app-update.yml)';
  if (keys.length === 0) return 'sem a chave das atualizações';
  const kind = env.APPIMAGE ? 'appimage' : read('package-type');
  if (kind !== 'deb' && kind !== 'nsis' && !(kind === 'appimage' && env.APPIMAGE))
    return 'instalação sem pacote (nem .deb nem AppImage)';
  const first = Number(env.KEST_UPDATE_FIRST_MS || NaN);
  return {
    ...{ version, kind, feed, keys, quit, moved, log },
    appImage: env.APPIMAGE,
    program: resources,
    folder: join(userData, 'updates'),
    ...(Number.isFinite(first) && { firstCheck: first }),
  };
}

export interface UpdateService {
  readonly state: UpdateState;
  /** What the feed offered and nobody of ours had signed. */
  readonly refusals: readonly string[];
  /** How often the page has asked. */
  readonly asks: Readonly<Record<'check' | 'install', number>>;
  check(): Promise<UpdateState>;
  install(): Promise<boolean>;
  start(): void;
  nudge(): void;
  stop(): void;
  /** What the page is told in place of the truth, which null brings back. */
  pretend(state: UpdateState | null): void;
}

export function openUpdates(ipc: Pick<IpcGuard, 'handle'>, needs: UpdateNeeds): UpdateService {
  const found = updatesOf(needs);
  const updates = typeof found === 'string' ? null : new Updates(found);
  const off: UpdateState = { state: 'off', reason: String(found) };
  let pretended: UpdateState | null = null;
  const state = (): UpdateState => pretended ?? updates?.state ?? off;
  const tell = (): void => needs.send(state());

  const check = async (): Promise<UpdateState> => {
    await updates?.check();
    return state();
  };
  const install = async (): Promise<boolean> => updates?.install() ?? false;

  const asks = { check: 0, install: 0 };
  ipc.handle('update:state', state);
  ipc.handle('update:check', () => {
    asks.check++;
    return check();
  });
  ipc.handle('update:install', () => {
    asks.install++;
    return install();
  });
  if (updates) updates.onState = tell;
  return {
    get state() {
      return state();
    },
    refusals: updates?.refusals.entries ?? [],
    asks,
    check,
    install,
    start: () => {
      const { env, packaged, platform, resources } = needs;
      if (packaged && platform === 'win32') dropOlderVersions(resources);
      else if (packaged && env.APPIMAGE) dropOldVersions(resources);
      updates?.start();
    },
    nudge: () => updates?.nudge(),
    stop: () => updates?.stop(),
    pretend(next) {
      pretended = next;
      tell();
    },
  };
}

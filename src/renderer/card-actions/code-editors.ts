// Opening the folder of a terminal or of a file tree in a code editor. On a server the editor comes over SSH, by the same
// road as the terminals: for that the person's own SSH settings must include the engine's, which is asked for once.

import type { CodeEditor, EditorPlace } from '../../shared/bridge.ts';
import { report } from '../../shared/report.ts';
import type { Target } from '../../shared/target.ts';
import { bool, obj, str, strings } from '../../shared/validate.ts';
import type { EngineApi } from '../base/api.ts';
import { t } from '../base/i18n.ts';
import { native } from '../base/native.ts';
import { remember, remembered } from '../base/remember.ts';
import type { CardView } from '../cards/card.ts';
import { cardHooks } from '../cards/card-hooks.ts';
import type { FileTreeCard } from '../filetree/card.ts';
import type { TerminalCard } from '../terminals/card.ts';
import { terminalFolder } from '../terminals/folder.ts';
import { showMenu, type MenuEntry } from '../ui/menu.ts';
import { confirm, whenFree } from '../ui/sheet.ts';
import type { Toast } from '../ui/toasts.ts';

const LAST_KEY = 'lastCodeEditor';

type FolderCard = TerminalCard | FileTreeCard;

const isTree = (card: CardView): card is FileTreeCard => card.node.fileTree !== undefined;
const targetOf = (card: FolderCard): Target => (isTree(card) ? card.spec.target : card.target);

/** Whether the card shows a folder that an editor can open. */
export const hasFolder = (card: CardView): card is FolderCard => isTree(card) || card.node.terminal !== undefined;

export class CodeEditors {
  private readonly api: EngineApi;
  private readonly toast: Toast;

  constructor(api: EngineApi, toast: Toast) {
    this.api = api;
    this.toast = toast;
  }

  /** The one used last comes first. */
  async installed(): Promise<CodeEditor[]> {
    const editors = await native()
      .editors()
      .catch((): CodeEditor[] => []);
    const last = remembered(LAST_KEY);
    return editors.toSorted((a, b) => Number(b.id === last) - Number(a.id === last));
  }

  async menu(card: FolderCard, anchor: DOMRect): Promise<void> {
    showMenu(await this.menuEntries(card), { at: anchor, name: 'editors' });
  }

  async menuEntries(card: FolderCard): Promise<MenuEntry[]> {
    const editors = await this.installed();
    if (editors.length === 0) return [{ label: t('Instale o VS Code ou o Cursor'), disabled: true, run: () => {} }];
    const road = targetOf(card).kind === 'local' ? '' : ' (via SSH)';
    return editors.map((editor) => ({
      label: t('Abrir no %@', editor.name) + road,
      image: editor.icon,
      run: () => void this.open(editor, card).catch(report),
    }));
  }

  async open(editor: CodeEditor, card: FolderCard): Promise<void> {
    remember(LAST_KEY, editor.id);
    const target = targetOf(card);
    const shown = isTree(card) ? card.spec.root : await terminalFolder(this.api, card);
    const folder = await this.fullPath(target, shown ?? '~');
    if (folder === null) return;
    if (target.kind === 'local') return void (await this.start(editor, { folder }));
    const host = await this.reach(target.alias);
    if (host === null || !(await this.start(editor, { host, path: folder }))) return;
    const server = cardHooks.placeName(target);
    this.toast(t('Abrindo %@ no %@. Se ele perguntar, o sistema do servidor é Linux.', server, editor.name));
  }

  /** Null, and the person knows why, when the editor would get a path that only a shell understands. */
  private async fullPath(target: Target, folder: string): Promise<string | null> {
    const reply = await this.api.request('files.resolve', { target, paths: [folder] });
    if ('ok' in reply) return strings(obj(reply.ok, 'result').paths, 'result.paths')[0] ?? folder;
    if (!folder.startsWith('~')) return folder;
    this.toast(reply.err.msg, 'error');
    return null;
  }

  /** The name under which the editor finds the server; null when there is no way to it. */
  private async reach(alias: string): Promise<string | null> {
    const wishedAt = performance.now();
    const reply = await this.api.request('editor.ssh', { alias });
    if ('err' in reply) return this.noWay(reply.err.msg);
    const { included, includeLine, host } = obj(reply.ok, 'result');
    if (!bool(included, 'result.included')) {
      const armMs = await whenFree(wishedAt); // the server may be slow to answer
      if (!(await this.mayInclude(str(includeLine, 'result.includeLine'), armMs))) return null;
      const answer = await this.api.request('editor.include', {});
      if ('err' in answer) return this.noWay(answer.err.msg);
    }
    return str(host, 'result.host');
  }

  private mayInclude(line: string, armMs: number | undefined): Promise<boolean> {
    return confirm({
      armMs,
      title: t('Abrir servidores no VS Code e no Cursor'),
      message: t(
        'Para o editor chegar aos servidores do Kestrun (com a mesma conexão e o mesmo login), vou adicionar uma linha no topo do seu ~/.ssh/config:\n\n%@\n\nUma cópia do arquivo atual fica em ~/.ssh/config.kestrun-backup. Os servidores aparecem no editor como kestrun-….',
        line,
      ),
      confirm: t('Adicionar'),
      name: 'editor-include',
    });
  }

  private noWay(reason: string): null {
    this.toast(t('Não consegui preparar o acesso do editor aos servidores: %@', reason), 'error');
    return null;
  }

  private async start({ id, name }: CodeEditor, place: EditorPlace): Promise<boolean> {
    const { ok, error = '' } = await native().openInEditor(id, place);
    if (ok) return true;
    const missing = error === 'missing';
    this.toast(
      missing ? t('O %@ não está instalado neste computador.', name) : t('Não consegui abrir o %@: %@', name, t(error)),
      'error',
    );
    return false;
  }
}

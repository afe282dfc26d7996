import type { Summary } from '../../../shared/answers.ts';
import { obj, str } from '../../../shared/validate.ts';
import { api } from '../../base/api.ts';
import { t } from '../../base/i18n.ts';
import { editWorkspace as openEditor } from '../../workspaces/editor.ts';
import type { Parts } from '../parts.ts';

/** The workspace before or after the marked one, round the ends. Pressing again goes on from there without waiting. */
export function stepWorkspace({ switching, workspaces }: Parts<'switching' | 'workspaces'>, by: 1 | -1): void {
  const { items } = workspaces;
  const at = items.findIndex((workspace) => workspace.id === switching.markedId);
  const next = items[(at + by + items.length) % items.length];
  if (next) switching.request(next.id);
}

/** `then` runs once it is on screen. */
export function newWorkspace({ switching, workspaces }: Parts<'switching' | 'workspaces'>, then?: () => void): void {
  openEditor(null, async (fields) => {
    const reply = await api.request('workspace.create', fields);
    if ('err' in reply) return t('Não deu para criar o workspace: %@', reply.err.msg);
    await workspaces.load();
    await switching.open(str(obj(reply.ok, 'result').id, 'result.id'));
    if (then) setTimeout(then); // this sheet closes first
    return null;
  });
}

export function editWorkspace({ workspaces }: Parts<'workspaces'>, workspace: Summary): void {
  openEditor(workspace, async (fields) => {
    const reply = await api.request('workspace.update', { id: workspace.id, ...fields });
    if ('err' in reply) return reply.err.msg;
    await workspaces.load();
    return null;
  });
}

import type { Summary } from '../../../shared/answers.ts';
import { obj, str } from '../../../shared/validate.ts';
import { api } from '../../base/api.ts';
import { t } from '../../base/i18n.ts';
import { editWorkspace as openEditor, type WorkspaceFields } from '../../workspaces/editor.ts';
import type { Parts } from '../parts.ts';

/** The workspace before or after the marked one, round the ends. Pressing again goes on from there without waiting. */
export function stepWorkspace({ switching, workspaces }: Parts<'switching' | 'workspaces'>, by: 1 | -1): void {
  const { items } = workspaces;
  const at = items.findIndex((workspace) => workspace.id === switching.markedId);
  const next = items[(at + by + items.length) % items.length];
  if (next) switching.request(next.id);
}

/** Makes it and shows it. Answers what went wrong, or nothing. */
async function create(
  { switching, workspaces }: Parts<'switching' | 'workspaces'>,
  fields: Partial<WorkspaceFields>,
): Promise<string | null> {
  const reply = await api.request('workspace.create', fields);
  if ('err' in reply) return t('Não deu para criar o workspace: %@', reply.err.msg);
  await workspaces.load();
  await switching.open(str(obj(reply.ok, 'result').id, 'result.id'));
  return null;
}

export function newWorkspace(app: Parts<'switching' | 'workspaces'>): void {
  openEditor(null, (fields) => create(app, fields));
}

/** Cards need a workspace to stand in. Who has none gets one without being asked, and names it when they like. */
export async function withWorkspace(
  app: Parts<'switching' | 'toasts' | 'workspaces'>,
  run: () => void = () => {},
): Promise<void> {
  const problem = app.workspaces.items.length > 0 ? null : await create(app, { name: t('Meu workspace') });
  if (problem === null) run();
  else app.toasts.show(problem, 'error');
}

export function editWorkspace({ workspaces }: Parts<'workspaces'>, workspace: Summary): void {
  openEditor(workspace, async (fields) => {
    const reply = await api.request('workspace.update', { id: workspace.id, ...fields });
    if ('err' in reply) return reply.err.msg;
    await workspaces.load();
    return null;
  });
}

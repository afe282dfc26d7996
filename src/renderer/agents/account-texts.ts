import type { AccountCandidate, AccountKind, AgentAccount } from '../../shared/agent-accounts.ts';
import { TRAITS } from '../../shared/coding-agents.ts';
import { FilePath } from '../../shared/file-paths.ts';
import { t } from '../base/i18n.ts';
import { drawing } from '../ui/icons/drawing.ts';
import { lucide } from '../ui/icons/lucide.ts';

export const agentLabel = (agent: string): string => (agent === 'claude' ? TRAITS.claude : TRAITS.codex).label;
const shortName = (agent: string) => (agent === 'claude' ? TRAITS.claude : TRAITS.codex).shortName;

export function kindTitle(kind: AccountKind): string {
  switch (kind) {
    case 'subscription':
      return t('Assinatura');
    case 'vertex':
      return 'Vertex';
    case 'apiKey':
      return t('Chave de API');
    case 'unknown':
      return t('Importada');
  }
}

const joined = (parts: readonly (string | false | undefined)[]) => parts.filter(Boolean).join(' · ');
const projectText = (project: string, region = '') => joined([project, region]);

export function accountDetail({ agent, kind, vertex, hasKey, folder, cards }: AgentAccount): string {
  return joined([
    shortName(agent),
    kindTitle(kind),
    kind === 'vertex' && vertex && projectText(vertex.project, vertex.region),
    kind === 'apiKey' && (hasKey ? t('chave no cofre') : t('sem chave')),
    FilePath.fromHome(folder),
    cards > 0 && (cards === 1 ? t('1 cartão') : t('%lld cartões', cards)),
  ]);
}

const KINDS: readonly AccountKind[] = ['subscription', 'vertex', 'apiKey'];

export function candidateDetail({ agent, kind, project, region, folder, known }: AccountCandidate): string {
  return joined([
    shortName(agent),
    kindTitle(KINDS.find((offered) => offered === kind) ?? 'unknown'),
    project && projectText(project, region),
    FilePath.fromHome(folder),
    known && t('já no Kestrun'),
  ]);
}

/** A folder's name made of the account's: plain letters, digits and single dashes. */
export function folderFor(agent: string, name: string): string {
  const plain = name.normalize('NFD').replace(/[\u0300-\u036f]/g, '');
  const slug = plain
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '');
  return `~/.${agent}-${slug || t('conta')}`;
}

/** Two people. */
export const accountsIcon = (size: number): string => drawing(lucide.users, size, { stroke: 1.6 });

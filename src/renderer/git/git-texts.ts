// What the window says about a git action: while it runs, when it is done, and why it failed.

import { FilePath } from '../../shared/file-paths.ts';
import type { GitStatus } from '../../shared/git.ts';
import { isNetwork, type GitAction, type GitActionKind } from '../../shared/git-actions.ts';
import { t } from '../base/i18n.ts';

/**
 * Both texts are functions, so t() runs when a text is asked for and not while this module loads.
 */
interface KindTexts {
  busy(): string;
  failed(): string;
}

/**
 * One pair for the four stash kinds: while they run and when they fail, saving, applying, popping
 * and dropping read alike. Only successText tells them apart.
 */
const STASH: KindTexts = { busy: () => t('Mexendo no stash…'), failed: () => t('Stash falhou') };

/**
 * Keyed by GitActionKind, so a new kind of action does not compile until it has its two texts
 * here.
 */
const TEXTS: Readonly<Record<GitActionKind, KindTexts>> = {
  pull: { busy: () => t('Trazendo do remoto (pull)…'), failed: () => t('Pull falhou') },
  push: { busy: () => t('Enviando para o remoto (push)…'), failed: () => t('Push recusado') },
  fetch: { busy: () => t('Buscando no remoto (fetch)…'), failed: () => t('Fetch falhou') },
  commit: { busy: () => t('Fazendo o commit…'), failed: () => t('Commit falhou') },
  checkout: { busy: () => t('Trocando de branch…'), failed: () => t('Troca de branch recusada') },
  newBranch: { busy: () => t('Criando a branch…'), failed: () => t('Não deu para criar a branch') },
  merge: { busy: () => t('Fazendo o merge…'), failed: () => t('Merge falhou') },
  abortMerge: { busy: () => t('Abortando o merge…'), failed: () => t('Não deu para abortar o merge') },
  concludeMerge: { busy: () => t('Concluindo o merge…'), failed: () => t('Não deu para concluir o merge') },
  keep: { busy: () => t('Resolvendo o conflito…'), failed: () => t('Não deu para resolver o conflito') },
  stashSave: STASH,
  stashApply: STASH,
  stashPop: STASH,
  stashDrop: STASH,
  discard: { busy: () => t('Descartando mudanças…'), failed: () => t('Não deu para descartar as mudanças') },
};

export const busyText = ({ kind }: GitAction): string => TEXTS[kind].busy();
export const failureTitle = ({ kind }: GitAction): string => TEXTS[kind].failed();

/** By what git prints, in lower case. Where two fit, the first one counts. */
const REASONS: readonly (readonly [signs: readonly string[], text: () => string])[] = [
  [
    ['permission denied (publickey', 'permission denied, please try again'],
    () =>
      t(
        'A máquina não tem uma chave aceita pelo servidor do git. Nada foi enviado nem recebido; seus commits continuam aqui.',
      ),
  ],
  [
    ['could not read username', 'terminal prompts disabled', 'authentication failed'],
    () =>
      t(
        'O git pediu usuário e senha (HTTPS) e o app não pergunta. Configure um credential helper ou use um remoto SSH com chave.',
      ),
  ],
  [
    ['host key verification failed'],
    () =>
      t(
        'A chave do servidor do git não é conhecida nesta máquina. Conecte uma vez pelo terminal (ssh) para aceitá-la.',
      ),
  ],
  [
    ['could not resolve host', 'connection refused', 'connection timed out', 'network is unreachable'],
    () => t('Não deu para chegar ao servidor do git. Confira a rede e o endereço do remoto.'),
  ],
  [
    ['[rejected]', 'non-fast-forward', 'fetch first'],
    () => t('O remoto tem commits que você não tem. Faça Pull antes do Push.'),
  ],
  [
    ['please tell me who you are', 'user.email'],
    () => t('O git desta máquina não sabe seu nome e e-mail: git config --global user.name e user.email.'),
  ],
  [
    ['would be overwritten', 'please commit your changes or stash them'],
    () => t('Mudanças sem commit seriam perdidas: faça commit ou stash antes. Nada mudou.'),
  ],
  [['not something we can merge', 'did not match any'], () => t('O git não achou essa branch.')],
  [['already exists'], () => t('Já existe uma branch com esse nome.')],
  [['no stash entries'], () => t('Não há nada guardado no stash.')],
  [['nothing to commit', 'no changes added to commit'], () => t('Não há mudanças nos arquivos marcados.')],
  [['timed out'], () => t('O git demorou demais e foi parado.')],
];

/** What git's output means, in plain words. */
export function explain(output: string, action: GitAction): string {
  // The signs in REASONS are in lower case, so the output is lowered once before the search:
  // “FATAL: COULD NOT READ USERNAME” still finds its reason. A sign written with a capital would
  // never match.
  const printed = output.toLowerCase();
  // The order of REASONS decides here. “ssh: connection timed out” holds both “connection timed
  // out” and the bare “timed out” of the last entry; the network entry stands earlier, so the
  // answer is about the server and not about a git that was stopped.
  const reason = REASONS.find(([signs]) => signs.some((sign) => printed.includes(sign)));
  if (reason) return reason[1]();
  // Reached when no sign fits, empty output included. An action that talks to the remote gets a
  // sentence about the remote, and a local one gets the other.
  return isNetwork(action) ? t('Nada foi feito no remoto.') : t('O git recusou; nada mudou.');
}

/**
 * Only exactly 1 takes the singular; 0 takes the plural. The number itself is not part of the
 * result.
 */
export const filesWord = (count: number): string => (count === 1 ? t('arquivo') : t('arquivos'));

/** `after` is null when the tree has no report any more. `left`: how many files have stayed as they were. */
export function successText(
  action: GitAction,
  before: GitStatus,
  after: GitStatus | null,
  output: string,
  left = 0,
): string {
  // The state after the action comes first, because a checkout or a merge into another branch
  // changes the current one. The earlier branch serves when there is no later report or it names
  // no branch, and “HEAD” when neither has one.
  const branch = after?.branch ?? before.branch ?? 'HEAD';
  const remote = after?.upstream ?? t('o remoto');
  // There is no default case: each kind returns its own text, and a kind added without one leaves
  // a path with no string to return, which the compiler refuses.
  switch (action.kind) {
    case 'pull':
      // Compared with the output as git printed it, capital included, unlike in explain, which
      // lowers it first.
      return output.includes('Already up to date')
        ? t('Pull: %@ já estava em dia.', branch)
        : t('Pull feito: %@ atualizada com %@.', branch, remote);
    case 'push': {
      // Taken from before the push, since a push that worked leaves nothing ahead to count. With 3
      // ahead and upstream origin/main the text is “Push feito: 3 commits enviados para
      // origin/main.”; with 0 it names the branch and gives no number.
      const { ahead } = before;
      if (ahead === 0) return t('Push feito: %@ em %@.', branch, remote);
      return t(
        'Push feito: %lld %@ para %@.',
        ahead,
        ahead === 1 ? t('commit enviado') : t('commits enviados'),
        remote,
      );
    }
    case 'fetch': {
      // Taken from after the fetch, because fetching is what brings the count of missing commits
      // up to date. Without a later report it counts as 0 and reads as nothing new.
      const behind = after?.behind ?? 0;
      if (behind === 0) return t('Fetch feito: nada novo para %@.', branch);
      return t('Fetch feito: %lld %@ para trazer (Pull).', behind, behind === 1 ? 'commit' : 'commits');
    }
    case 'commit':
      // Only the first line of the message is shown: “Um\n\ndois” gives “Um”. The limit of 1 keeps
      // split from cutting up the rest.
      return t('Commit feito em %@: “%@”.', branch, action.message.split('\n', 1)[0]);
    case 'checkout':
      return t('Agora na branch %@.', branch);
    case 'newBranch': {
      // Each optional part carries its own leading space or comma, so the sentence holds together
      // with either one missing. With both, a branch x gives “Branch x criada e em uso, publicada
      // no remoto.”
      const used = action.switchTo ? ` ${t('e em uso')}` : '';
      const published = action.publish ? `, ${t('publicada no remoto')}` : '';
      return `${t('Branch %@ criada', action.name)}${used}${published}.`;
    }
    case 'merge': {
      const done = t('Merge de %@ em %@ feito.', action.branch, branch);
      // `into` is there only when the current branch was taken to another one. The app has then
      // changed branches, so the text also says where the person is now.
      return action.into ? `${done} ${t('Agora na branch %@.', branch)}` : done;
    }
    case 'abortMerge':
      return t('Merge abortado: tudo como antes dele.');
    case 'concludeMerge':
      return t('Merge concluído em %@.', branch);
    case 'keep': {
      const side = action.side === 'ours' ? t('a sua versão') : t('a versão que entrou');
      return t('Ficou %@ de %@.', side, FilePath.name(action.path));
    }
    case 'stashSave':
      return t('Mudanças guardadas no stash.');
    case 'stashApply':
      return t('Stash aplicado (e mantido na lista).');
    case 'stashPop':
      return t('Stash aplicado e tirado da lista.');
    case 'stashDrop':
      return t('Stash apagado.');
    case 'discard': {
      // A path may stand in both lists, and the Set counts it once: tracked [a] and new [a] make
      // 1. The files that stayed as they were are then taken off.
      const count = new Set([...action.tracked, ...action.new]).size - left;
      // An empty string means that there is nothing to tell: two paths with `left` at 2 give 0,
      // and no sentence about 0 files is made.
      return count <= 0 ? '' : t('Mudanças descartadas em %lld %@.', count, filesWord(count));
    }
  }
}

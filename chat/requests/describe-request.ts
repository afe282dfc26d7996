/*
 * Turns a permission request into the question that its card shows, with the exact command, path
 * or input where that helps to decide. The tool's name picks a view from a table, and the view
 * takes the fields it needs from the request's input. A tool without a view gets a general
 * question and its whole input as JSON, so nothing unknown is asked for without being shown.
 */
import type { ChatRequest } from '../../src/shared/chat.ts';
import { t } from '../texts.ts';
import { asText, basename } from '../words.ts';

export interface RequestView {
  readonly what: string;
  /** What exactly it is about, word for word. */
  readonly detail?: string;
}

type Input = ChatRequest['input'];

/**
 * The input's shape isn't guaranteed: anything but an array counts as no files, and a null entry
 * is tolerated. When the joined names come out empty, the general word for files takes their
 * place.
 */
const patchedFiles = ({ changes }: Input): string => {
  const files = Array.isArray(changes)
    ? changes.map((change: { path?: unknown } | null) => basename(change?.path))
    : [];
  return files.join(', ') || t('arquivos');
};

const whole = (input: Input): string => JSON.stringify(input ?? {}, null, 2);

/**
 * A view without `detail` makes a card with the question alone. The fields are passed through
 * `asText` or `basename` because their types are not known here.
 */
const VIEWS: Readonly<Record<string, (input: Input) => RequestView>> = {
  Bash: ({ command }) => ({ what: t('Rodar este comando?'), detail: asText(command) }),
  Edit: ({ file_path: path }) => ({ what: t('Editar {0}?', basename(path)) }),
  MultiEdit: ({ file_path: path }) => ({ what: t('Editar {0}?', basename(path)), detail: asText(path) }),
  Write: ({ file_path: path }) => ({ what: t('Escrever {0}?', basename(path)), detail: asText(path) }),
  NotebookEdit: ({ notebook_path: path }) => ({ what: t('Editar o notebook {0}?', basename(path)) }),
  WebFetch: ({ url }) => ({ what: t('Abrir este endereço?'), detail: asText(url) }),
  WebSearch: ({ query }) => ({ what: t('Pesquisar na web?'), detail: asText(query) }),
  ExitPlanMode: () => ({ what: t('Aprovar o plano e começar?') }),
  Patch: (input) => ({ what: t('Aplicar a edição em {0}?', patchedFiles(input)) }),
  Permissions: (input) => ({ what: t('Dar estas permissões?'), detail: whole(input) }),
  Read: ({ file_path: path }) => ({ what: t('Ler {0}?', basename(path)), detail: asText(path) }),
};

/** What a permission is asked for. */
export function describeRequest({ toolName, title, input }: ChatRequest): RequestView {
  // Views destructure their argument, which would throw on null, hence the empty object. `hasOwn`
  // keeps inherited names from passing as views.
  const known = Object.hasOwn(VIEWS, toolName) ? VIEWS[toolName]!(input ?? {}) : null;
  return known ?? { what: t('Usar {0}?', title || toolName), detail: whole(input) };
}

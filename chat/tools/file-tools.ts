/*
 * Builds the views for calls that read, write, edit or list files. Edits prefer the patch in the
 * tool's result and fall back to what the input asked for while there is none. The status picks
 * the wording of the label, and the number of changed lines decides whether an edit starts open.
 * Panels are passed as functions, so a diff is built only when its function is called.
 */
import type { ChatHunk, ToolItem } from '../../src/shared/chat.ts';
import type { BodyPart } from '../conversation/row.ts';
import { pieces, t, type Piece } from '../texts.ts';
import { asText, shortPath } from '../words.ts';
import { diffView, lineCounts, naiveDiff, patchCounts, type LineCounts } from './diff.ts';
import { outputPanel, panel, pre } from './panels.ts';
import { boldName, folderOf, inputOf, isRunning } from './parts.ts';
import type { ToolView, ToolViews } from './tool-view.ts';

/** Edits up to this many changed lines show without a click. */
const SMALL_EDIT = 40;
/** Of a written file that has no patch. */
const SHOWN_LINES = 400;

/**
 * The limit is inclusive and takes both sides together: 20 added and 20 removed still open, 21 and
 * 20 do not.
 */
const isSmall = ({ added, removed }: LineCounts): boolean => added + removed <= SMALL_EDIT;

/**
 * Gives null for every status but 'error', so a successful edit shows its diff without the tool's
 * output.
 */
const errorOf = ({ tool }: ToolItem): BodyPart | null =>
  tool.status === 'error' ? () => panel(t('Erro'), pre(tool.output, 'error')) : null;

const isDenied = ({ tool }: ToolItem): boolean => tool.status === 'denied';

/**
 * The result is checked at run time: anything but an array counts as no patch. An empty array is
 * kept, and callers test its length before drawing it.
 */
const patchOf = ({ tool }: ToolItem): readonly ChatHunk[] | null => {
  const patch = tool.result?.structuredPatch;
  return Array.isArray(patch) ? patch : null;
};

/**
 * Serves Edit and MultiEdit. Without a patch, counts is null: no line counts are shown and the row
 * starts closed. With an empty patch the counts are zero, so the row opens, but the body still
 * shows the edit as asked.
 */
function edit(item: ToolItem): ToolView {
  const { file_path: path } = inputOf(item);
  const patch = patchOf(item);
  const counts = patch && patchCounts(patch);
  return {
    icon: 'edit',
    label: pieces(
      isRunning(item) ? t('Editando {0}') : isDenied(item) ? t('Não editou {0}') : t('Editou {0}'),
      boldName(path),
    ),
    meta: counts ? [lineCounts(counts)] : [],
    body: [() => panel(shortPath(path), patch?.length ? diffView(patch) : editAsked(item)), errorOf(item)],
    open: counts !== null && isSmall(counts),
  };
}

/** What an edit wants to do, until its patch comes. */
function editAsked(item: ToolItem): HTMLElement {
  const { old_string: before, new_string: after, edits } = inputOf(item);
  // Only Edit carries a single pair of strings at the top of its input. The other tool brings a
  // list in edits, which is printed as pairs with a blank line between them; anything but an array
  // prints as nothing.
  if (item.tool.name === 'Edit') return naiveDiff(asText(before), asText(after));
  const all = Array.isArray(edits) ? (edits as { old_string?: unknown; new_string?: unknown }[]) : [];
  return pre(all.map((one) => `- ${asText(one.old_string)}\n+ ${asText(one.new_string)}`).join('\n\n'));
}

function write(item: ToolItem): ToolView {
  const { file_path: path, content } = inputOf(item);
  const patch = patchOf(item);
  // Only a result of type 'update' counts as a rewrite; any other result, or none, reads as a new
  // file. A denied call overrides both wordings below.
  const written = item.tool.result?.type === 'update' ? t('Reescreveu {0}') : t('Criou {0}');
  const done = isDenied(item) ? t('Não editou {0}') : written;
  // The limit of split() drops the lines past SHOWN_LINES, with no mark that text was cut. It is a
  // function so that the text is only split when there is no patch to draw.
  const start = () => pre(asText(content).split('\n', SHOWN_LINES).join('\n'));
  return {
    icon: 'edit',
    label: pieces(isRunning(item) ? t('Escrevendo {0}') : done, boldName(path)),
    body: [() => panel(shortPath(path), patch?.length ? diffView(patch) : start()), errorOf(item)],
  };
}

interface Change {
  readonly path?: unknown;
  readonly kind?: string;
  readonly patch?: readonly ChatHunk[];
}

/** Several files in one call. */
function patchFiles(item: ToolItem): ToolView {
  const given = inputOf(item).changes;
  // Input that is not an array becomes an empty list, so the label then counts 0 files and the
  // body has no diffs.
  const changes = Array.isArray(given) ? (given as Change[]) : [];
  // The counts run over the patches of all files together, so many small changes can add up to
  // more than SMALL_EDIT and leave the row closed.
  const counts = patchCounts(changes.flatMap(({ patch }) => patch ?? []));
  // A single file is named; otherwise, the label gives the number of files.
  const what: Piece = changes.length === 1 ? boldName(changes[0]!.path) : t('{0} arquivos', changes.length);
  const done = item.tool.status === 'error' || isDenied(item) ? t('Não editou {0}') : t('Editou {0}');
  return {
    icon: 'edit',
    label: pieces(isRunning(item) ? t('Editando {0}') : done, what),
    meta: [lineCounts(counts)],
    body: [...changes.map((change) => () => changed(change)), item.tool.output ? errorOf(item) : null],
    open: isSmall(counts),
  };
}

/**
 * Only added and deleted files get a mark after their path. A file without a patch still gets its
 * panel, with an empty block, so each change stays visible by name.
 */
function changed({ path, kind, patch }: Change): HTMLElement {
  const mark = kind === 'add' ? ` (${t('novo')})` : kind === 'delete' ? ` (${t('apagado')})` : '';
  return panel(shortPath(path) + mark, patch?.length ? diffView(patch) : pre(''));
}

export const FILE_TOOLS: ToolViews = {
  Read: (item) => {
    const { file_path: path, offset } = inputOf(item);
    const from = offset ? ` ${t('(a partir da linha {0})', offset)}` : '';
    return {
      icon: 'file',
      label: [...pieces(t(isRunning(item) ? 'Lendo {0}' : 'Leu {0}'), boldName(path)), from],
      meta: folderOf(path),
      body: [outputPanel(item.tool, t('Conteúdo'))],
    };
  },
  Edit: edit,
  MultiEdit: edit,
  Write: write,
  Patch: patchFiles,
  ImageView: (item) => ({ icon: 'file', label: pieces(t('Viu a imagem {0}'), boldName(inputOf(item).file_path)) }),
  NotebookEdit: (item) => {
    const { notebook_path: path, new_source: source } = inputOf(item);
    return {
      icon: 'edit',
      label: pieces(t('Editou o notebook {0}'), boldName(path)),
      body: [() => panel(t('Célula'), pre(asText(source))), outputPanel(item.tool)],
    };
  },
  LS: (item) => ({
    icon: 'file',
    label: pieces(t('Listou {0}'), boldName(inputOf(item).path)),
    body: [outputPanel(item.tool)],
  }),
};

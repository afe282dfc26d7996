// What a card or board item holds beside its place: one record for each kind of content. (Terminals and notes stand
// in `workspace.ts`.)

import { parsePoint, type Point } from './frame.ts';
import { LOCAL, parseTarget, type Target } from './target.ts';
import { arr, bool, num, obj, optStr, ProtocolError, str, strings } from './validate.ts';

/** What agents may do with a card by themselves. */
export const POLICIES = ['free', 'ask', 'blocked'] as const;
/**
 * Derived from the list, so a policy added there reaches this type and `isAgentPolicy` together.
 */
export type AgentPolicy = (typeof POLICIES)[number];

export interface FileTree {
  readonly target: Target;
  readonly root: string;
  readonly expanded: readonly string[];
  readonly showsHidden: boolean;
  readonly openFile: string | null;
  readonly showsDiff: boolean;
  readonly treeWidth: number | null;
  readonly widthBeforePane: number | null;
  readonly viewMode: string | null;
}

/** A portal: a card that shows a web page. */
export interface BrowserInfo {
  readonly target: Target;
  readonly url: string | null;
  readonly device: string | null;
  /** The person has named the card; the page's title no longer does. */
  readonly named: boolean;
  /** Absent: no choice was made yet. */
  readonly profile?: string | null;
  /**
   * Present only when true: the parser leaves the key out for any other value.
   */
  readonly whatsapp?: true;
  /**
   * An unknown policy is read as absent, not as an error.
   */
  readonly agentSend?: AgentPolicy;
}

export interface FileInfo {
  readonly name: string;
  /** "image", "pdf", "video", "folder" or "other" */
  readonly kind: string;
  /**
   * Zero also when the record holds no size.
   */
  readonly size: number;
  readonly asset: string | null;
  readonly path: string | null;
  /** Where the file came from, when that was a file tree. */
  readonly origin: { readonly target: Target; readonly path: string } | null;
  readonly text?: true;
  /** The card shows the text editor in place of the file's picture. */
  readonly editor?: true;
}

export interface TextInfo {
  readonly text: string;
  readonly font: string;
  /**
   * The parser takes the number as it comes; only `setText` holds a new size to 10..96.
   */
  readonly size: number;
  readonly bold: boolean;
  readonly color: string;
}

/** An end of a line that sticks to a node. */
export interface Binding {
  readonly node: string;
  /** In 0..1 of that node's frame. */
  readonly anchor: Point;
}

export interface DrawingInfo {
  /** "rectangle", "diamond", "ellipse", "arrow" or "line" */
  readonly shape: string;
  /** In 0..1 of the item's frame; two for a line or arrow. */
  readonly points: readonly Point[];
  readonly color: string;
  readonly background: string | null;
  /**
   * As with a text's size, the bounds 0.5..16 are applied by `setDrawing`, not on reading.
   */
  readonly width: number;
  readonly fill: string;
  readonly strokeStyle: string;
  readonly text: string;
  /**
   * Null for an end that is bound to no node.
   */
  readonly start: Binding | null;
  readonly end: Binding | null;
}

export interface DrawInfo {
  readonly look: 'clean' | 'sketch';
}

/**
 * A missing target means this machine. The root, the flags and the list of expanded entries have
 * no fallback here and go straight to their validators.
 */
export function parseFileTree(value: unknown, path = 'fileTree'): FileTree {
  const tree = obj(value, path);
  // Takes the field's name, so that the value and the path in an error cannot differ. Null and
  // undefined both give null, while a stored 0 stays 0.
  const optNum = (field: string) => (tree[field] == null ? null : num(tree[field], `${path}.${field}`));
  return {
    target: tree.target == null ? LOCAL : parseTarget(tree.target, `${path}.target`),
    root: str(tree.root, `${path}.root`),
    expanded: strings(tree.expanded, `${path}.expanded`),
    showsHidden: bool(tree.showsHidden, `${path}.showsHidden`),
    openFile: optStr(tree.openFile, `${path}.openFile`),
    showsDiff: bool(tree.showsDiff, `${path}.showsDiff`),
    treeWidth: optNum('treeWidth'),
    widthBeforePane: optNum('widthBeforePane'),
    viewMode: optStr(tree.viewMode, `${path}.viewMode`),
  };
}

/**
 * Only an absent target falls back to LOCAL. Null, an unknown kind or a host without an alias
 * throws, so a damaged record does not quietly become a local portal.
 */
function parseBrowserTarget(value: unknown, path: string): Target {
  if (value === undefined) return LOCAL;
  if (typeof value !== 'object' || value === null) throw new ProtocolError(`${path}: esperava um destino`);
  // An array gets past the check above, but it has no `kind` and so ends at the last throw.
  const { kind, alias } = value as { kind?: unknown; alias?: unknown };
  if (kind === 'local') return LOCAL;
  if (kind === 'host' && typeof alias === 'string' && alias !== '') return { kind, alias };
  throw new ProtocolError(`${path}: destino desconhecido`);
}

/**
 * The cast is for the type checker: `includes` on the narrow tuple would not accept an unknown
 * value.
 */
export const isAgentPolicy = (value: unknown): value is AgentPolicy => (POLICIES as readonly unknown[]).includes(value);

/**
 * Strict about where the portal points, lenient about its flags: a wrong target throws, while
 * `named` and `whatsapp` count only when exactly true. `profile` keeps null apart from absent,
 * since absent means that no choice was made.
 */
export function parseBrowser(value: unknown, path = 'browser'): BrowserInfo {
  // Arrays need their own test, because `typeof` calls them objects too.
  if (typeof value !== 'object' || value === null || Array.isArray(value)) {
    throw new ProtocolError(`${path}: esperava o portal`);
  }
  const browser = value as Readonly<Record<string, unknown>>;
  return {
    target: parseBrowserTarget(browser.target, `${path}.target`),
    url: optStr(browser.url, `${path}.url`),
    device: optStr(browser.device, `${path}.device`),
    named: browser.named === true,
    ...(browser.profile !== undefined && { profile: optStr(browser.profile, `${path}.profile`) }),
    ...(browser.whatsapp === true && { whatsapp: true }),
    ...(isAgentPolicy(browser.agentSend) && { agentSend: browser.agentSend }),
  };
}

/**
 * More lenient than a portal's target: any kind other than "host" is read as LOCAL, and the alias
 * is looked at only for a host.
 */
function parseOrigin(value: unknown, path: string): FileInfo['origin'] {
  const origin = obj(value, path);
  const { kind, alias } = obj(origin.target, `${path}.target`);
  const target: Target =
    str(kind, `${path}.target.kind`) === 'host' ? { kind: 'host', alias: str(alias, `${path}.target.alias`) } : LOCAL;
  return { target, path: str(origin.path, `${path}.path`) };
}

/**
 * An absent name or kind gets a default, but a null one still goes to `str`. For size and origin,
 * null counts as absent. The two flags are kept only when exactly true, so the result never holds
 * them as false.
 */
export function parseFileInfo(value: unknown, path = 'file'): FileInfo {
  const file = obj(value, path);
  return {
    name: file.name === undefined ? '' : str(file.name, `${path}.name`),
    kind: file.kind === undefined ? 'other' : str(file.kind, `${path}.kind`),
    size: file.size == null ? 0 : num(file.size, `${path}.size`),
    asset: optStr(file.asset, `${path}.asset`),
    path: optStr(file.path, `${path}.path`),
    origin: file.origin == null ? null : parseOrigin(file.origin, `${path}.origin`),
    ...(file.text === true && { text: true }),
    ...(file.editor === true && { editor: true }),
  };
}

/**
 * Fills in what a sparse record lacks: { text: 'oi', size: null } becomes size 22, font "sans",
 * color "black" and not bold.
 */
export function parseTextInfo(value: unknown, path = 'text'): TextInfo {
  const text = obj(value, path);
  return {
    text: text.text === undefined ? '' : str(text.text, `${path}.text`),
    font: optStr(text.font, `${path}.font`) ?? 'sans',
    size: text.size == null ? 22 : num(text.size, `${path}.size`),
    bold: text.bold === true,
    color: optStr(text.color, `${path}.color`) ?? 'black',
  };
}

/**
 * Null means a loose end. A binding that is there must have both a node and an anchor, and the
 * anchor's range is not checked in this function.
 */
function parseBinding(value: unknown, path: string): Binding | null {
  if (value == null) return null;
  const binding = obj(value, path);
  return { node: str(binding.node, `${path}.node`), anchor: parsePoint(binding.anchor, `${path}.anchor`) };
}

/**
 * The shape is the one field that must be there; the rest have defaults, such as width 2 and no
 * points. The number of points is not checked against the shape, which is why `moveArrowEnd` tests
 * for two by itself before it moves an end.
 */
export function parseDrawingInfo(value: unknown, path = 'drawing'): DrawingInfo {
  const drawing = obj(value, path);
  const points = drawing.points == null ? [] : arr(drawing.points, `${path}.points`);
  return {
    shape: str(drawing.shape, `${path}.shape`),
    points: points.map((point, index) => parsePoint(point, `${path}.points[${index}]`)),
    color: optStr(drawing.color, `${path}.color`) ?? 'black',
    background: optStr(drawing.background, `${path}.background`),
    width: drawing.width == null ? 2 : num(drawing.width, `${path}.width`),
    fill: optStr(drawing.fill, `${path}.fill`) ?? 'none',
    strokeStyle: optStr(drawing.strokeStyle, `${path}.strokeStyle`) ?? 'solid',
    text: optStr(drawing.text, `${path}.text`) ?? '',
    start: parseBinding(drawing.start, `${path}.start`),
    end: parseBinding(drawing.end, `${path}.end`),
  };
}

/**
 * Anything but "clean", a missing look included, is read as "sketch"; the value around it must
 * still pass `obj`.
 */
export function parseDrawInfo(value: unknown, path = 'draw'): DrawInfo {
  return { look: obj(value, path).look === 'clean' ? 'clean' : 'sketch' };
}

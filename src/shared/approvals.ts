// Requests of agents that wait for the person's answer. Each kind has its record here, and its sheet in the window.

import { parseCloudApproval, type CloudApproval } from './cloud.ts';
import { parseBatch, type Batch } from './messenger.ts';
import { oneOf, optional, recordOf, type RecordOf } from './record.ts';
import { report } from './report.ts';
import { inPlainSight } from './steering.ts';
import { arr, date, obj, optStr, ProtocolError, str } from './validate.ts';

export interface ApprovalCard {
  readonly node: string;
  readonly title: string;
}

/** The ways in which an agent acts on another card. */
export const HOWS = [
  ...(['card', 'outOfSight', 'keys', 'copy', 'message', 'screen', 'recruit', 'connect'] as const),
  ...(['whatsapp', 'whatsappControl'] as const),
] as const;

export type How = (typeof HOWS)[number];

function parseCard(value: unknown, path: string): ApprovalCard {
  const { node, title } = obj(value, path);
  return { node: str(node, `${path}.node`), title: inPlainSight(str(title, `${path}.title`)) }; // agents choose names too
}

const AGENT_COMMAND = {
  asker: parseCard,
  /** The card that it wants to act on. */
  shell: parseCard,
  /** Where that card runs; empty: this computer. */
  machine: str,
  how: oneOf(...HOWS),
  command: str,
  /** The other machine on which the asking card runs: its name, and what a `Target` names it by. */
  from: optional(str),
  fromAlias: optional(str),
};

/** An agent wants to use a card that is joined to its own. */
export type AgentCommand = { readonly kind: 'agentCommand' } & RecordOf<typeof AGENT_COMMAND>;

/** An agent wants to run something with a cloud account. */
export interface CloudCommand {
  readonly kind: 'cloudCommand';
  readonly asker: ApprovalCard;
  readonly cloud: CloudApproval;
}

const MAESTRO_CLOSE = { maestro: parseCard, card: parseCard };

/** A Maestro wants to close a card that it did not recruit. */
export type MaestroClose = { readonly kind: 'maestroClose' } & RecordOf<typeof MAESTRO_CLOSE>;

/** An agent wants to send messages to many chats. */
export interface WhatsAppBatch {
  readonly kind: 'whatsappBatch';
  readonly asker: ApprovalCard;
  /** The card of the web page. */
  readonly shell: ApprovalCard;
  readonly batch: Batch;
}

export type ApprovalRequest = AgentCommand | CloudCommand | MaestroClose | WhatsAppBatch;

const PARSERS: {
  readonly [K in ApprovalRequest['kind']]: (
    value: unknown,
    path: string,
  ) => Omit<Extract<ApprovalRequest, { kind: K }>, 'kind'>;
} = {
  agentCommand: recordOf(AGENT_COMMAND),
  maestroClose: recordOf(MAESTRO_CLOSE),
  whatsappBatch: recordOf({ asker: parseCard, shell: parseCard, batch: parseBatch }),
  cloudCommand(value, path) {
    const { asker, cloud } = obj(value, path);
    return { asker: parseCard(asker, `${path}.asker`), cloud: parseCloudApproval(cloud, `${path}.cloud`) };
  },
};

/** All that the person can say to a request. */
export function answersTo(request: ApprovalRequest): readonly string[] {
  switch (request.kind) {
    case 'whatsappBatch':
      return ['approve', 'refuse'];
    case 'agentCommand':
      if (request.how === 'whatsappControl') return ['session', 'refuse'];
      return ['once', 'session', 'refuse', ...(request.fromAlias ? ['trust'] : [])];
    case 'cloudCommand':
      return ['once', 'refuse', ...(request.cloud.offersFree ? ['free15'] : [])];
    case 'maestroClose':
      return ['close', 'keep'];
  }
}

/** What it means that the person closes the sheet without an answer. */
export const answerOfClosing = ({ kind }: ApprovalRequest): string => (kind === 'maestroClose' ? 'keep' : 'refuse');

/** Who asks, and for what. */
export function askedBy(request: ApprovalRequest): { readonly card: ApprovalCard; readonly wish: string } {
  switch (request.kind) {
    case 'agentCommand':
      return { card: request.asker, wish: request.command };
    case 'cloudCommand':
      return { card: request.asker, wish: request.cloud.command };
    case 'maestroClose':
      return { card: request.maestro, wish: request.card.title };
    case 'whatsappBatch':
      return { card: request.asker, wish: request.batch.recipients.join(', ') };
  }
}

export type Approval = ApprovalRequest & {
  readonly id: string;
  readonly workspace: string;
  /** The engine ends the request itself then. */
  readonly expires: number;
};

export interface ApprovalDone {
  readonly id: string;
  /** null: nobody has answered. */
  readonly answer: string | null;
}

export function parseApproval(value: unknown, path = 'approval'): Approval {
  const { id, workspace, expires, kind } = obj(value, path);
  const common = {
    id: str(id, `${path}.id`),
    workspace: str(workspace, `${path}.workspace`),
    expires: date(expires, `${path}.expires`),
  };
  const name = str(kind, `${path}.kind`);
  if (!Object.hasOwn(PARSERS, name)) throw new ProtocolError(`${path}.kind: pedido desconhecido "${name}"`);
  return { ...common, kind: name, ...PARSERS[name as keyof typeof PARSERS](value, path) } as Approval;
}

/** A request that this window does not understand leaves the others as they are. */
export function parseApprovalList(value: unknown, path = 'approval.list'): Approval[] {
  return arr(obj(value, path).items, `${path}.items`).flatMap((item, index) => {
    try {
      return parseApproval(item, `${path}.items[${index}]`);
    } catch (error) {
      report(error);
      return [];
    }
  });
}

export function parseApprovalDone(value: unknown, path = 'approval.done'): ApprovalDone {
  const { id, answer } = obj(value, path);
  return { id: str(id, `${path}.id`), answer: optStr(answer, `${path}.answer`) };
}

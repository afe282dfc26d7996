// Requests of agents that wait for the person's answer.

import { parseCloudApproval, type CloudApproval } from './cloud.ts';
import { date, list, obj, optStr, ProtocolError, str } from './validate.ts';

export interface ApprovalCard {
  readonly node: string;
  readonly title: string;
}

/** An agent wants to run something with a cloud account. */
export interface CloudCommand {
  readonly kind: 'cloudCommand';
  readonly asker: ApprovalCard;
  readonly cloud: CloudApproval;
}

export type Approval = CloudCommand & {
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

function parseCard(value: unknown, path: string): ApprovalCard {
  const { node, title } = obj(value, path);
  return { node: str(node, `${path}.node`), title: str(title, `${path}.title`) };
}

export function parseApproval(value: unknown, path = 'approval'): Approval {
  const { id, workspace, expires, kind, asker, cloud } = obj(value, path);
  const common = {
    id: str(id, `${path}.id`),
    workspace: str(workspace, `${path}.workspace`),
    expires: date(expires, `${path}.expires`),
  };
  if (str(kind, `${path}.kind`) !== 'cloudCommand') {
    throw new ProtocolError(`${path}.kind: pedido desconhecido "${String(kind)}"`);
  }
  return {
    ...common,
    kind: 'cloudCommand',
    asker: parseCard(asker, `${path}.asker`),
    cloud: parseCloudApproval(cloud, `${path}.cloud`),
  };
}

export function parseApprovalList(value: unknown, path = 'approval.list'): Approval[] {
  const { items } = obj(value, path);
  if (items == null) throw new ProtocolError(`${path}.items: esperava uma lista`);
  return list(items, `${path}.items`, parseApproval);
}

export function parseApprovalDone(value: unknown, path = 'approval.done'): ApprovalDone {
  const { id, answer } = obj(value, path);
  return { id: str(id, `${path}.id`), answer: optStr(answer, `${path}.answer`) };
}

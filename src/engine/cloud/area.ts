/*
 * Takes requests about cloud accounts and hands them to `CloudAccounts`. The parser beside a
 * method checks its parameters before the handler runs, so handlers get typed values and do no
 * checking of their own. They keep no state either: answers and refusals come from `accounts`,
 * which also announces what has changed.
 */
import { AUTHS, MODES, type CloudAccountInput } from '../../shared/cloud.ts';
import { oneOf, optional, recordOf, type Parser } from '../../shared/record.ts';
import { report } from '../../shared/report.ts';
import { bool, num, ProtocolError, str } from '../../shared/validate.ts';
import { method, noParams, params, told, type EngineArea } from '../method.ts';
import type { CloudAccounts } from './cloud-accounts.ts';

/** These texts reach settings files and the tools' environment. */
const line: Parser<string> = (value, path) => {
  const text = str(value, path).trim();
  // A line break inside a region would add a line to the settings file. Only a leading hyphen is
  // refused, so “eu-west-1” passes and “ -x” does not, as it is trimmed first. Empty text passes.
  if (/^-|\p{Cc}/u.test(text)) {
    throw told('refused', '“%@” não serve: começa com um hífen ou tem caracteres invisíveis.', text);
  }
  return text;
};

/**
 * An account is told apart by its name in the agents' commands, so unlike other lines it may not
 * be empty.
 */
const name: Parser<string> = (value, path) => {
  const text = line(value, path);
  if (text === '') throw new ProtocolError(`${path}: esperava um nome`);
  return text;
};

/**
 * Without an `id`, `save` makes a new account. `mode` does not take free here: that comes through
 * `cloud.setAccess`, which also sets when it ends.
 */
const parseAccount: Parser<CloudAccountInput> = recordOf({
  id: optional(str),
  name,
  // A missing group, null and blank text all become null, so there is one way to say “no group”.
  group: (value, path) => (value == null ? null : line(value, path) || null),
  project: line,
  region: line,
  mode: oneOf('ask', 'read'),
  sessionHours: num,
  warnMinutes: num,
  applicationDefault: bool,
  provider: optional(oneOf('gcloud', 'aws')),
  aws: optional(recordOf({ auth: oneOf(...AUTHS), ssoStartUrl: line, ssoRegion: line, accessKeyId: line })),
});

const ID = { id: str };
const ACCESS = {
  ...ID,
  mode: oneOf(...MODES),
  askDestructive: bool,
  duration: optional((value, path) => (value === null ? null : num(value, path))),
  untilQuit: optional(bool),
};

export function cloudArea(accounts: CloudAccounts): EngineArea {
  return {
    features: ['cloud', 'cloudAws'],
    methods: {
      'cloud.list': method(noParams, () => accounts.state),
      'cloud.check': method(params({ minimumInterval: num }), ({ minimumInterval }) => {
        // Not awaited: the request is answered at once, however long the providers take, and a
        // failure goes to the report.
        accounts.check(minimumInterval).catch(report); // asks the providers, and tells what it finds
      }),
      'cloud.save': method(params({ account: parseAccount }), ({ account }) => accounts.save(account)),
      'cloud.delete': method(params(ID), ({ id }) => accounts.delete(id)),
      'cloud.login': method(params(ID), ({ id }) => accounts.logIn(id)),
      'cloud.cancelLogin': method(noParams, () => accounts.cancelLogin()),
      'cloud.projects': method(params(ID), ({ id }) => accounts.projects(id)),
      'cloud.setProject': method(params({ ...ID, project: line }), ({ id, project }) =>
        accounts.setProject(id, project),
      ),
      'cloud.setSecret': method(params({ ...ID, secret: str }), ({ id, secret }) => accounts.setSecret(id, secret)),
      'cloud.setAccess': method(params(ACCESS), ({ id, ...access }) => accounts.setAccess(id, access)),
    },
    greet: () => accounts.greet(),
    clientGone: () => accounts.appQuit(),
  };
}

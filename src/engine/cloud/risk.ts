// How heavy a command of a cloud tool is, by the words that it is made of. Both tools name what they do by a verb behind a
// service. A word that may be dangerous counts wherever it stands, and a command passes as reading only when nothing in it is
// unknown: whoever wants to slip something through would put it there.

import type { CloudMode, CloudRisk } from '../../shared/cloud.ts';
import type { ToolName } from './tools.ts';

/** They only say where, or how the answer looks. Each takes a value. */
const ASIDE = /^--(project|region|zone|location|format|filter|limit|sort-by|page-size|output|query|max-items)$/;
const PLAIN = /^--(quiet|uri|no-paginate|no-cli-pager|help|version)$/;

interface Command {
  /** Neither flags nor what belongs to those above. */
  readonly words: readonly string[];
  readonly flags: readonly string[];
  /** How many words stand before the first flag that is not known. */
  readonly plain: number;
}

function partsOf(args: readonly string[]): Command {
  const [words, flags]: [string[], string[]] = [[], []];
  let plain = Infinity;
  for (let at = 0; at < args.length; at++) {
    const [name = '', value] = args[at]!.split('=', 2);
    if (!name.startsWith('-')) words.push(args[at]!);
    else if (ASIDE.test(name)) at += value === undefined ? 1 : 0;
    else {
      flags.push(name);
      if (!PLAIN.test(name)) plain = Math.min(plain, words.length);
    }
  }
  return { words, flags, plain };
}

interface Signs {
  /** Hands out what would let the agent act past the person. */
  readonly credential: RegExp;
  /** Deletes, changes rights, shows a secret, or runs code. */
  readonly guarded: RegExp;
  /** Flags that point the account's login somewhere else, or bring more flags. AWS takes every beginning that one flag has. */
  readonly flags: RegExp;
  /** Flags that print the login. */
  readonly telling?: RegExp;
}

const SIGNS: Readonly<Record<ToolName, Signs>> = {
  gcloud: {
    credential: /token|credentials?$|(key|auth)-string$|^config-helper$|^sign-|^(auth|keys|hmac)$/,
    guarded:
      /^(delete|remove|destroy|purge|clear|reset|stop|suspend|abandon|revoke|rm|ssh|scp|connect|call|execute|exec|access|shell|interactive|components|config|emulators)(-|$)|iam-policy|^(iam|organizations|secrets)$/,
    flags: /^--(fl|im|ac|conf|no-l|log-h|cr)/,
  },
  aws: {
    credential:
      /token|credential|password|access-key|api-key|access-details|job-details|keys-and|provisioning-claim|login|logout|presign|^(configure|sso|sso-oidc|signin|assume-.*|get-(data|compute|instance)-access|poll-for-.*jobs|(create|download-default)-key-pair|export-certificate)$/,
    guarded:
      /^(delete|terminate|remove|destroy|purge|deregister|disable|revoke|reset|reboot|stop|detach|rm|rb|mv|run|start-session|send-command|execute|invoke)(-|$)|secret|decrypt|policy|permission|grant|^(iam|organizations)$/,
    flags: /^--(e$|en|no-v|ca|p$|pr|del|with-d|cli-i)/,
    telling: /^--d(eb?u?g?)?$/,
  },
};

const READING =
  /^(list|describe|get|head|lookup|search|read|ls|cat|du|stat|tail|info|version|help|wait|query|scan|view)(-|$)/;
const WRITING =
  /^(create|update|set|add|put|post|import|export|start|resume|deploy|submit|apply|patch|replace|move|mv|copy|cp|rsync|sync|enable|attach|resize|rollback|promote|restart|restore|clone|simulate|perform|register|link|unlink|bind|activate|deactivate|publish|pull|ack|modify|send|upload|download|trigger|retry|cancel|approve|reject|switch|swap|migrate|upgrade|rotate|lock|unlock|configure|detach|disable|drain|snapshot|alter|upsert|join|insert|write|edit|init|open|test|tag|untag|associate|disassociate|allocate|release|change|batch|request|accept|transfer|failover|recreate|rolling-action|undelete|bulk)(-|$)/;

/**
 * What Google's commands are about, which stands before the verb: mostly in the plural. The name of a thing can look like a
 * verb, and then stands behind another one, which may not be known here: "scheduler jobs run get-reports".
 */
const SUBJECT =
  /[^s]s$|^(app|asset|composite|container|content|ddl|fleet|hub|inventory|job|logging|(un)?managed|mesh|os-(inventory|login)|pipeline|project-info|quota|sbom|shared-vpc|storage|tpu-vm|uptime)$/;

/** The first word that tells what is done; for AWS the second, whatever it is. */
function verbAt(tool: ToolName, words: readonly string[]): number {
  if (tool === 'aws') return words.length > 1 ? 1 : 0;
  return words.findIndex((word) => READING.test(word) || WRITING.test(word));
}

export function riskOf(tool: ToolName, args: readonly string[]): CloudRisk {
  const { words, flags, plain } = partsOf(args);
  const signs = SIGNS[tool];
  const isAuthList = tool === 'gcloud' && words.join(' ') === 'auth list';
  if (!isAuthList && words.some((word) => signs.credential.test(word))) return 'credential';
  if (flags.some((flag) => signs.telling?.test(flag))) return 'credential';
  if (words.some((word) => signs.guarded.test(word)) || flags.some((flag) => signs.flags.test(flag))) return 'guarded';
  const verb = verbAt(tool, words);
  if (words.length === 0) return flags.every((flag) => PLAIN.test(flag)) ? 'read' : 'write';
  const isVerb = tool === 'aws' || verb === 0 || SUBJECT.test(words[verb - 1] ?? '');
  return isVerb && plain > verb && READING.test(words[verb]!) ? 'read' : 'write';
}

/** Whether a command of this risk runs without a question. */
export function passes(risk: CloudRisk, mode: CloudMode, askDestructive: boolean): boolean {
  if (risk === 'credential' || mode === 'ask') return false;
  if (mode === 'read') return risk === 'read';
  return risk !== 'guarded' || !askDestructive;
}

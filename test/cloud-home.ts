// A home with small programs that stand in for the tools of the cloud providers, and for an agent that runs what it is told.
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { removeFolder } from './remove-folder.ts';

/** The only secret key that AWS takes. */
export const RIGHT_KEY = 'wJalrXUtnFEMI';

/** Who is signed in stands in the folder that the real tool would keep its login in. */
const GCLOUD = `#!/bin/sh
folder=\${CLOUDSDK_CONFIG:-$HOME/own-gcloud}
case "$*" in
  'auth login'*)
    test -f "$HOME/slow" && exec sleep 60
    mkdir -p "$folder" && echo ana@acme.com >"$folder/who" ;;
  'auth print-access-token')
    test -f "$HOME/slow" && sleep 0.5
    test -f "$folder/who" || { echo 'ERROR: You do not currently have an active account selected.' >&2; exit 1; }
    test -f "$HOME/expired" && { echo 'ERROR: Reauthentication required.' >&2; exit 1; }
    echo ya29.token ;;
  'config get-value account') cat "$folder/who" ;;
  'storage cp -'*) echo "[bytes:$(wc -c)]" ;;
  'projects list'*) echo '[{"projectId":"acme-prod","name":"Produção"},{"projectId":"acme-test","name":"acme-test"}]' ;;
  'run services list') test -f "$HOME/expired" && { echo 'ERROR: Reauthentication failed.' >&2; exit 1; } ;;
  *) echo "[gcloud by:$(cat "$folder/who" 2>/dev/null || echo nobody) in:$(basename "$PWD") project:$CLOUDSDK_CORE_PROJECT] $*" ;;
esac
`;

const AWS = `#!/bin/sh
case "$*" in
  --version) echo 'aws-cli/2.40.1 Python/3.13' ;;
  'sso login'*)
    grep -q '^sso_start_url = https://acme.awsapps.com/start$' "$AWS_CONFIG_FILE" || exit 1
    mkdir -p "$HOME/.aws/sso/cache" && echo '{"accessToken":"sso-token"}' >"$HOME/.aws/sso/cache/a.json" ;;
  'sso list-accounts'*)
    grep -q sso-token "\${4#file://}" || exit 1
    echo '{"accountList":[{"accountId":"111","accountName":"Loja"},{"accountId":"222","accountName":"Site"}]}' ;;
  'sso list-account-roles'*) echo '{"roleList":[{"roleName":"Admin"}]}' ;;
  'sts get-caller-identity'*)
    if grep -q '^sso_role_name = Admin$' "$AWS_CONFIG_FILE"; then
      echo '{"Account":"111","Arn":"arn:aws:sts::111:assumed-role/AWSReservedSSO_Admin/ana@acme.com"}'
      exit
    fi
    test "$AWS_SECRET_ACCESS_KEY" = ${RIGHT_KEY} || { echo 'An error occurred (InvalidClientTokenId): The security token is invalid.' >&2; exit 254; }
    echo '{"Account":"123456789012","Arn":"arn:aws:iam::123456789012:user/ana"}' ;;
  *) echo "[aws] $*" ;;
esac
`;

/** Runs each line that it is told. */
export const AGENT = `#!/bin/bash
echo '[pronto]'
while IFS= read -r line; do eval "$line"; done
`;

export class CloudHome {
  readonly path = mkdtempSync('/tmp/kc-');
  readonly env = { HOME: this.path, SHELL: '/bin/bash', SHLVL: '0' }; // as a desktop starts programs

  constructor() {
    const bin = join(this.path, 'bin');
    mkdirSync(bin);
    for (const [name, text] of Object.entries({ gcloud: GCLOUD, aws: AWS, claude: AGENT })) {
      writeFileSync(join(bin, name), text, { mode: 0o755 });
    }
    writeFileSync(join(this.path, '.bash_profile'), `PATH=${bin}:${process.env.PATH}\n`); // a log-in shell sets it anew
    writeFileSync(join(this.path, '.bashrc'), 'echo "Bem-vindo!"; export CLOUDSDK_CONFIG=/nowhere\n');
  }

  /** A state of the world that the stand-ins look at. */
  mark(name: 'expired' | 'slow', on = true): void {
    const file = join(this.path, name);
    if (on) writeFileSync(file, '');
    else rmSync(file, { force: true });
  }

  dispose(): Promise<void> {
    return removeFolder(this.path);
  }
}

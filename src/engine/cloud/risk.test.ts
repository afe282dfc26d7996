/*
 * Checks the risk that whole command lines are given, and which risks each mode lets run without a
 * question. The first test goes through a table of lines and expected risks; the second puts the
 * four risks through the mode rules and compares what is left.
 */
import { expect, test } from 'vitest';
import type { CloudMode, CloudRisk } from '../../shared/cloud.ts';
import { passes, riskOf } from './risk.ts';
import type { ToolName } from './tools.ts';

/**
 * A line that fits several risks gets the heaviest, since credential signs are tested before
 * guarded ones and the verb comes last. For “scheduler jobs run get-reports” the first known verb
 * is get-reports at index 3; the word before it, run, is no subject, so the line counts as write.
 * With “--labels list” in front, the unknown flag stands before word 0, so list cannot pass as a
 * reading verb.
 */
const commands: [CloudRisk, string][] = [
  ['read', 'gcloud compute instances list --format=json --project acme'],
  ['read', 'gcloud --project=acme run services describe site --region us-east1'],
  ['read', 'gcloud storage ls gs://acme'],
  ['read', 'gcloud compute instance-groups managed describe x'],
  ['read', 'gcloud logging read severity>=ERROR'],
  ['read', 'gcloud --version'],
  ['read', 'aws s3 ls'],
  ['read', 'aws --region us-east-1 ec2 describe-instances --filters Name=x'],
  ['write', 'gcloud run deploy site --source .'],
  ['write', 'gcloud compute instances create list'],
  ['write', 'gcloud scheduler jobs run get-reports'], // a job's name
  ['write', 'gcloud compute disks snapshot data-disks head-disk'],
  ['write', 'gcloud web-security-scanner scan-runs start x'],
  ['write', 'gcloud --labels list compute instances update x'], // “list” is a flag's value
  ['write', 'aws s3 cp a.txt s3://acme/'],
  ['write', 'aws --something describe-x ec2 create-tags'],
  ['guarded', 'gcloud compute instances delete x'],
  ['guarded', 'gcloud --labels list compute instances delete x'],
  ['guarded', 'gcloud projects add-iam-policy-binding acme'],
  ['guarded', 'gcloud secrets versions access latest --secret x'],
  ['guarded', 'gcloud compute ssh x'],
  ['guarded', 'gcloud compute instances list --flags-file=x'],
  ['guarded', 'aws s3 rm s3://acme/a'],
  ['guarded', 'aws s3 sync . s3://acme --delete'],
  ['guarded', 'aws s3 ls --endpoint-url https://example.com'], // the signed request would go there
  ['guarded', 'aws s3 ls --e https://example.com'],
  ['guarded', 'aws secretsmanager get-secret-value --secret-id x'],
  ['guarded', 'aws lambda invoke --function-name x out'],
  ['credential', 'gcloud auth print-access-token'],
  ['credential', 'gcloud container clusters get-credentials x'],
  ['credential', 'aws sts get-session-token'],
  ['credential', 'aws sts assume-role --role-arn x'],
  ['credential', 'aws configure export-credentials'],
  ['credential', 'aws ecr get-login-password'],
  ['credential', 'aws lightsail get-instance-access-details --instance-name x'],
  ['credential', 'aws gamelift get-compute-access'],
  ['credential', 'aws codepipeline get-job-details --job-id x'],
  ['credential', 'aws ec2 create-key-pair --key-name x'],
  ['credential', 'aws iot create-keys-and-certificate'],
  ['credential', 'aws acm export-certificate'],
  ['credential', 'aws s3 ls --debug'],
  ['credential', 'aws --d s3 ls'], // the tool takes it for --debug
  ['read', 'aws ec2 describe-key-pairs'],
  ['credential', 'gcloud services api-keys get-key-string x'],
  ['credential', 'gcloud redis instances get-auth-string x'],
];

test.each(commands)('%s: %s', (risk, line) => {
  // The split is at single spaces and knows no quotes, so no argument in the table may contain a
  // space. The first word chooses the set of signs.
  const [tool, ...args] = line.split(' ');
  expect(riskOf(tool as ToolName, args)).toBe(risk);
});

test('what passes in each mode', () => {
  // The filter keeps the order of this list, which the expected arrays must follow.
  const passing = (mode: CloudMode, askDestructive = true) =>
    (['read', 'write', 'guarded', 'credential'] as const).filter((risk) => passes(risk, mode, askDestructive));
  expect(passing('ask')).toEqual([]);
  expect(passing('read')).toEqual(['read']);
  expect(passing('free')).toEqual(['read', 'write']);
  // Turning the question off adds guarded in free mode only; credential stays out even here.
  expect(passing('free', false)).toEqual(['read', 'write', 'guarded']);
});

import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { Computer, Found } from './computer.ts';
import { loginOf } from './logins.ts';

test('an account is known while its agent writes the file that names it', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'kestrun-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const write = (name: string, text: string): void => writeFileSync(join(folder, name), text);
  write('.credentials.json', '{"claudeAiOauth":{"accessToken":"t","subscriptionType":"max"}}');
  write('.claude.json', '{"oauthAccount":');
  setTimeout(() => write('.claude.json', '{"oauthAccount":{"emailAddress":"ana@acme.com"}}'), 50);
  const login = await loginOf('claude', new Computer({}), new Found(`kestrun:CLAUDE_CONFIG_DIR=${folder}`));
  expect(login).toEqual({ email: 'ana@acme.com', plan: 'max' });
});

import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { BRIEFING, briefed } from './briefing.ts';

test('what agents are told stays short, and on one line', () => {
  expect(BRIEFING.split(' ').length).toBeLessThan(140); // it is paid for with every question
  expect(BRIEFING).not.toContain('\n');
});

test('Codex is told beside its own settings, but never in place of what the person tells it there', async () => {
  const folder = mkdtempSync('/tmp/kb-');
  const told = () => briefed('codex', 'say "hi"', () => Promise.resolve(folder));
  expect((await told())[1]).toMatch(/^developer_instructions="say \\"hi\\"/);
  writeFileSync(join(folder, 'config.toml'), 'model = "x"\ndeveloper_instructions = "Write Portuguese."\n');
  expect(await told()).toEqual([]);
  rmSync(folder, { recursive: true });
});

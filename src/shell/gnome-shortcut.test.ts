import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { bindingLabel, GnomeShortcut } from './gnome-shortcut.ts';

// The desktop's own tool for its settings is replaced by one that notes what it is told, and gives what stands in a file.

let folder: string;
let shortcut: GnomeShortcut;
const asked = () => readFileSync(join(folder, 'asked'), 'utf8').trimEnd().split('\n');
const stands = (list: string) => {
  writeFileSync(join(folder, 'list'), list);
  writeFileSync(join(folder, 'asked'), '');
};
const OWN = '/org/gnome/settings-daemon/plugins/media-keys/custom-keybindings/kestrun-voz/';

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'kest-gnome-'));
  const tool = `#!/bin/sh
case "$*" in
  *media-keys\\ custom-keybindings) [ "$1" = get ] && cat ${folder}/list && exit ;;
  get*binding) echo "'<Primary><Shift>F12'"; exit ;;
esac
shift_schema() { echo "$1 $3 $4"; }
shift_schema "$@" >> ${folder}/asked
`;
  writeFileSync(join(folder, 'gsettings'), tool);
  chmodSync(join(folder, 'gsettings'), 0o755);
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
  vi.stubEnv('XDG_CURRENT_DESKTOP', 'ubuntu:GNOME');
  shortcut = new GnomeShortcut({ id: 'kestrun-voz', name: () => 'Diga "oi"', command: "'/a b' --voz", log: () => {} });
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

test('the shortcut joins the others, keeps the key that the person gave it, and leaves without a trace', async () => {
  stands(`['/it\\'s/']`);
  expect(await shortcut.binding()).toBeNull();
  await shortcut.ensure(true);
  const told = ['set name "Diga \\"oi\\""', `set command "'/a b' --voz"`];
  const joined = `set custom-keybindings ['/it\\'s/', '${OWN}']`;
  expect(asked()).toEqual([...told, 'set binding "<Super><Alt>v"', joined]);

  stands(`['${OWN}']`);
  await shortcut.ensure(true);
  expect(asked()).toEqual(told);
  expect(bindingLabel((await shortcut.binding())!)).toBe('Ctrl+Shift+F12');
  stands(`['${OWN}']`);
  await shortcut.ensure(false);
  expect(asked()).toEqual(['set custom-keybindings @as []', 'reset name ', 'reset command ', 'reset binding']);
});

test.each([
  ['<Super><Alt>v', 'Super+Alt+V'],
  ['<Control>space', 'Ctrl+space'],
  ['<Hyper>a', 'Hyper+A'],
])('%s is read as %s', (binding, label) => {
  expect(bindingLabel(binding)).toBe(label);
});

import { afterEach, expect, test } from 'vitest';
import strings from '../../../gen/strings.json';
import { parseWorkspaceList } from '../../shared/answers.ts';
import { parsed } from './engine-text.ts';
import { setLanguage } from './i18n.ts';

afterEach(() => setLanguage(null));

test("an answer that does not read is told in the window's language", () => {
  setLanguage('en', strings);
  const answer = parsed({ ok: { workspaces: 'none' } }, parseWorkspaceList);
  expect(answer).toMatchObject({ err: { msg: expect.stringMatching(/^Kestrun's engine gave an answer/) } });
});

import { test } from 'vitest';
import { killWhileChanging } from './killed-engine.ts';

test('an engine killed 100 times while cards change leaves the old or the new state', () => killWhileChanging(100));

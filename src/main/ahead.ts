// Runs before the rest of the main process is read, and begins with what takes longest.
import { join } from 'node:path';
import { attempt } from '../shared/report.ts';
import { beginWindow, endBegun } from '../shell/index.ts';
import { openedCopy } from './start.ts';

attempt(() => beginWindow(join(openedCopy(__dirname, process.env).userData, 'browser'))); // else the window starts its own

/** This start will take longer: something has to be built first. */
export const wait = endBegun;

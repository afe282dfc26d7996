/*
 * Builds the object for updates, where `update:state` is both asked and heard.
 */
import type { KestUpdate } from '../shared/updates.ts';
import { asks, hears } from './channels.ts';

export const makeUpdates = (): KestUpdate => ({
  state: asks('update:state'),
  check: asks('update:check'),
  install: asks('update:install'),
  onState: hears('update:state'),
});

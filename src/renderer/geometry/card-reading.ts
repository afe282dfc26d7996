// What a card is to the eye: how it wants to be read on screen, and which part it plays on a workbench.
import { codingAgent } from '../../shared/coding-agents.ts';
import { savedDevice } from '../../shared/portal-device.ts';
import type { Frame, Node } from '../../shared/workspace.ts';
import { ACTION_BAND, FOOT_BAND } from './bars.ts';
import type { ScreenKind } from './screen-tiles.ts';
import type { ReadingRole } from './tile-arrange.ts';

export type Reading = 'phone' | 'wide' | 'panel' | 'attachment' | 'document' | 'chat' | 'main' | 'fixed';
export type WorkbenchRole = 'annotation' | 'tool' | 'surface' | 'agent' | 'shelf';

export const READING_MARGIN = 20;
/** Cards laid out for less would be thin as a line. */
const LEAST_READING = 240;

const attachments = new Set(['image', 'pdf', 'video']);

export function reading(node: Node): Reading {
  switch (node.kind) {
    case 'browser':
      return savedDevice(node.browser?.device).kind === 'phone' ? 'phone' : 'wide';
    case 'cloud':
      return 'panel';
    case 'fileTree':
      return node.fileTree?.openFile ? 'wide' : 'panel';
    case 'file':
      return attachments.has(node.file?.kind ?? '') ? 'attachment' : 'fixed';
    case 'note':
      return 'document';
    case 'terminal':
      return node.terminal?.chat ? 'chat' : 'main';
    default:
      return 'fixed';
  }
}

/** As the organizer takes it: a conversation, like the terminal that it lies on, and a whiteboard fill the view. */
export function readingRole(node: Node): ReadingRole {
  const role = reading(node);
  return role === 'chat' || node.kind === 'draw' ? 'main' : role;
}

export function screenKind(node: Node): ScreenKind {
  const kind = reading(node);
  if (kind === 'main') return 'terminal';
  return kind === 'attachment' ? 'picture' : kind;
}

export const isAttachment = (node: Node): boolean => reading(node) === 'attachment';

export function workbenchRole(node: Node): WorkbenchRole {
  switch (node.kind) {
    case 'text':
    case 'drawing':
      return 'annotation';
    case 'browser':
    case 'fileTree':
    case 'cloud':
      return reading(node) === 'panel' ? 'tool' : 'surface';
    case 'terminal':
      return codingAgent(node.terminal?.agent) ? 'agent' : 'tool';
    default:
      return 'shelf';
  }
}

/**
 * The part of the canvas's free area, in screen pixels, that the bars leave for reading. Where docked columns leave next to
 * nothing, it reaches under them.
 */
export function readingArea(free: Frame): Frame {
  const top = ACTION_BAND + READING_MARGIN;
  const w = Math.max(LEAST_READING, free.w - 2 * READING_MARGIN);
  const h = Math.max(LEAST_READING, free.h - top - (FOOT_BAND + READING_MARGIN));
  return { x: free.x + (free.w - w) / 2, y: free.y + top, w, h };
}

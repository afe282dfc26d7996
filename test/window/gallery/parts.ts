/*
 * Tells a locator, a page and nothing apart by a method just one has.
 */
import type { Locator, Page } from 'playwright';

export const isLocator = (part: Locator | Page | void): part is Locator => part !== undefined && 'boundingBox' in part;
export const isWindow = (part: Locator | Page | void): part is Page => part !== undefined && 'viewportSize' in part;

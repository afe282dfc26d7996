/*
 * Passes engine requests to native(), which is looked up at each call.
 */
import type { EngineApi } from './engine-api.ts';
import { native } from './native.ts';

export type { EngineApi };

export const api: EngineApi = {
  request: (method, params) => native().request(method, params),
};

import { answeredAhead } from './ahead.ts';
import type { EngineApi } from './engine-api.ts';
import { readable } from './engine-text.ts';
import { native } from './native.ts';

export type { EngineApi };

export const api: EngineApi = {
  request: async (method, params) =>
    readable(await (answeredAhead(method, params) ?? native().request(method, params))),
};

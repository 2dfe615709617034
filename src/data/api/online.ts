import type { request } from '@/app/server/request';
import { createOfflineApi } from '@/data/offline';
import { MINUTE } from '@/domain/lengths-of-time';
import type { Importable } from './contract';
import { httpApi } from './http';
import { sendImport } from './import';

/** Ten years of a diary are a long answer. */
const LONG = MINUTE;

/** Always asks the server, and never answers from the copies in this browser. */
const way = createOfflineApi((ask: typeof request) => ({ ask, api: httpApi(LONG, ask) }), {
  isWhole: true,
});
export const onlineApi = way.api;

export const importOnline = (content: Importable) =>
  sendImport(content, way.ask, onlineApi.uploadImage);

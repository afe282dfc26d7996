// Texts that must outlive the browser, however it ends. What `remember.ts` keeps reaches the disk only some seconds later.

import { Later } from './later.ts';

const STORE = 'texts';

function answerOf<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error!);
  });
}

const open = (): Later<IDBDatabase> =>
  new Later(async () => {
    const request = indexedDB.open('kest');
    request.onupgradeneeded = () => request.result.createObjectStore(STORE);
    const opened = await answerOf(request);
    opened.onclose = () => (database = open()); // a full disk ends it
    return opened;
  });
let database = open();

export async function keptText(key: string): Promise<string | undefined> {
  const texts = (await database.load()).transaction(STORE).objectStore(STORE);
  return answerOf<string | undefined>(texts.get(key));
}

/** null: it is needed no more. The page may end right after the call. */
export async function keepText(key: string, text: string | null): Promise<void> {
  const change = (await database.load()).transaction(STORE, 'readwrite');
  const texts = change.objectStore(STORE);
  if (text === null) texts.delete(key);
  else texts.put(text, key);
  change.commit();
}

import { readText, writeText } from '@/platform/files';
import { newUuid } from '@/platform/random';
import { fromJson } from '@/domain/wire';
import { read, transaction, type Reader } from './connection';
import { getMetaIn, setMetaIn } from './meta';

const FILE = 'install-id';

let known: Promise<string> | undefined;

/**
 * Returns the id of this installation, which marks the rows created here. If the database has an id
 * but the file beside it is missing, the database was moved here from another phone. Then it gets a
 * new id, and remembers the earlier ones.
 */
export function dbInstallId(): Promise<string> {
  known ??= findInstallId();
  known.catch(forgetInstallId);
  return known;
}
export const forgetInstallId = () => void (known = undefined);

async function findInstallId(): Promise<string> {
  const inFile = (await readText(FILE).catch(() => '')).trim();
  const id = await transaction(async (sql) => {
    const stored = await getMetaIn(sql, 'install_id');
    if (stored && stored === inFile) return stored;
    if (stored) {
      const before = new Set([...(await earlierIds(sql)), stored]);
      await setMetaIn(sql, 'install_ids_before', JSON.stringify([...before]));
    }
    const fresh = newUuid();
    await setMetaIn(sql, 'install_id', fresh);
    return fresh;
  });
  if (id !== inFile)
    await writeText(FILE, id).catch((error: Error) =>
      console.warn('[db-native] could not keep the install id file:', error.message),
    );
  return id;
}

const earlierIds = async (sql: Reader) =>
  fromJson<string[]>(await getMetaIn(sql, 'install_ids_before'), []);

/** Returns all ids that rows created here may have. */
export async function ownInstallIds(sql: Reader): Promise<Set<string>> {
  const current = await getMetaIn(sql, 'install_id');
  return new Set([...(current ? [current] : []), ...(await earlierIds(sql))]);
}
export const dbOwnInstallIds = () => read(ownInstallIds);

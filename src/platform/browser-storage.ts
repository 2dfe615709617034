/**
 * A browser may refuse its storage, and it may be full. What is kept through this only makes the app
 * more comfortable, so a failure is no error: nothing is read then, and nothing stored. Settings
 * don't go this way, because a person has to hear that a setting couldn't be stored.
 */
function storageThatMayFail(storage: () => Storage) {
  const read = (key: string): string | null => {
    try {
      return storage().getItem(key);
    } catch {
      return null;
    }
  };
  return {
    read,
    keys(): string[] {
      try {
        return Object.keys(storage());
      } catch {
        return [];
      }
    },
    /** Returns null also for text that isn't JSON. */
    readJson<Value>(key: string): Value | null {
      try {
        return JSON.parse(read(key) ?? 'null') as Value | null;
      } catch {
        return null;
      }
    },
    /** Null removes the key. Returns whether this was stored. */
    write(key: string, text: string | null): boolean {
      try {
        if (text === null) storage().removeItem(key);
        else storage().setItem(key, text);
        return true;
      } catch {
        return false;
      }
    },
  };
}

/** Stays on this device until somebody removes it. */
export const deviceStorage = storageThatMayFail(() => localStorage);
/** Ends with the tab. */
export const tabStorage = storageThatMayFail(() => sessionStorage);

import { useEffect, useState } from 'react';
import { invokeBackend } from '../../store/requests/invokeBackend';

async function findMissing(paths: readonly string[]): Promise<ReadonlySet<string>> {
  const asked = [...new Set(paths.filter(Boolean))];
  // If a path cannot be checked, it does not count as missing.
  const areThere = await Promise.all(
    asked.map((path) => invokeBackend('getFolderStatus', path).catch(() => true)),
  );
  return new Set(asked.filter((_, place) => !areThere[place]));
}

/** Returns the paths of folders that do not exist. `look` checks them again. */
export function useMissingFolders(paths: readonly string[]) {
  const [missing, setMissing] = useState<ReadonlySet<string>>(new Set());
  const asked = JSON.stringify(paths);
  useEffect(() => {
    let isWanted = true;
    void findMissing(JSON.parse(asked) as string[]).then((found) => isWanted && setMissing(found));
    return () => {
      isWanted = false;
    };
  }, [asked]);
  const look = async (): Promise<ReadonlySet<string>> => {
    const found = await findMissing(paths);
    setMissing(found);
    return found;
  };
  return { missing, look };
}

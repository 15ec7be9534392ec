import { useEffect, useState } from 'react';
import { requestMain } from '../../store/requests/requestMain';

/** Returns the latest correspondents of an account, four at most. They are only suggestions, so errors are ignored. */
export function useRecentContacts(accountId: number | undefined): readonly string[] {
  const [recent, setRecent] = useState<readonly string[]>([]);
  useEffect(() => {
    if (!accountId) return;
    let isWanted = true;
    requestMain('getRecentContacts', accountId).then(
      (rows) => isWanted && setRecent(rows.map(({ contactEmail }) => contactEmail)),
      () => {},
    );
    return () => {
      isWanted = false;
    };
  }, [accountId]);
  return recent;
}

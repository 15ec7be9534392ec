import { useEffect, useState } from 'react';
import { requestMain } from '../../store/requests/requestMain';

/** Whom an account has written with lately. Nothing when that cannot be read: it is only a help. */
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

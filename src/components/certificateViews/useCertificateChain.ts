import { useEffect, useState } from 'react';
import { invokeBackend } from '../../store/requests/invokeBackend';
import { useAppDispatch } from '../../store/state';
import { tellFailure } from '../../store/user/tellFailure';
import type { PkiItem } from '../../types/pkiItem';

/** The certificate with its issuers, each checked; nothing until they are there. Failures are told in the tab of `route`. */
export function useCertificateChain(
  certificate: PkiItem | undefined,
  route: string,
): readonly PkiItem[] | undefined {
  const dispatch = useAppDispatch();
  const [loaded, setLoaded] = useState<{ readonly of: PkiItem; readonly chain: readonly PkiItem[] }>();
  useEffect(() => {
    if (!certificate) return;
    let isWanted = true;
    invokeBackend('getCertChain', certificate).then(
      ({ data = [], errorMsgs }) => {
        if (!isWanted) return;
        dispatch(tellFailure(route, errorMsgs));
        setLoaded({ of: certificate, chain: data });
      },
      (error: unknown) => {
        if (!isWanted) return;
        dispatch(tellFailure(route, error));
        setLoaded({ of: certificate, chain: [] });
      },
    );
    return () => {
      isWanted = false;
    };
  }, [certificate, route, dispatch]);
  return loaded && loaded.of === certificate ? loaded.chain : undefined;
}

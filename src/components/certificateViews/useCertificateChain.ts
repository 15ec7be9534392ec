import { useEffect, useEffectEvent, useState } from 'react';
import { certificatesActions } from '../../store/certificates/certificatesSlice';
import { invokeBackend } from '../../store/requests/invokeBackend';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { notifyFailure } from '../../store/user/notifyFailure';
import type { PkiItem } from '../../types/pkiItem';

type Chain = readonly PkiItem[];

/**
 * Returns a certificate and its issuers with their verdicts; undefined until they are loaded, and an empty array if that fails.
 * Loads them again after each reload of the certificate list and each change of `storesChangedAt`. Errors are shown in the tab
 * `route`.
 */
export function useCertificateChain(certificate: PkiItem | undefined, route: string): Chain | undefined {
  const dispatch = useAppDispatch();
  const isListLoading = useAppSelector((state) => state.certificate.isCertificatesLoading);
  const storesChangedAt = useAppSelector((state) => state.certificate.storesChangedAt);
  const [loaded, setLoaded] = useState<{ readonly of: string; readonly chain: Chain }>();
  // The effect depends on this id, because each check replaces the `certificate` object, and the chain would be loaded again.
  const wanted = certificate && (certificate.hash ?? certificate.id ?? '');

  const show = useEffectEvent((chain: Chain, failure?: unknown) => {
    dispatch(notifyFailure(route, failure));
    const [own] = chain;
    const { hash, status, reason, isUnproven } = own ?? {};
    if (hash && status !== undefined) {
      // Updates the status in all lists, so that they show the same as the chain.
      dispatch(certificatesActions.setUserCertsStatuses([{ hash, status, reason, isUnproven }]));
    }
    // `certificate` has more properties than `own`, for example whether it is a personal certificate.
    setLoaded({
      of: wanted!,
      chain: own ? [{ ...own, ...certificate, status, reason, isUnproven }, ...chain.slice(1)] : [],
    });
  });
  const load = useEffectEvent(() => invokeBackend('getCertChain', certificate!));

  useEffect(() => {
    if (wanted === undefined || isListLoading) return;
    let isWanted = true;
    load().then(
      ({ data = [], errorMsgs }) => isWanted && show(data, errorMsgs),
      (error: unknown) => isWanted && show([], error),
    );
    return () => {
      isWanted = false;
    };
  }, [wanted, isListLoading, storesChangedAt]);
  return loaded && loaded.of === wanted ? loaded.chain : undefined;
}

import { useEffect, useEffectEvent, useState } from 'react';
import { certificatesActions } from '../../store/certificates/certificatesSlice';
import { invokeBackend } from '../../store/requests/invokeBackend';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { notifyFailure } from '../../store/user/notifyFailure';
import type { PkiItem } from '../../types/pkiItem';

type Chain = readonly PkiItem[];

/**
 * The certificate with its issuers, each checked; nothing until they are there. Asked for again whenever the list of
 * certificates has been loaded, and when it is time to look anew at all that rests on them. Failures are told in the tab of `route`.
 */
export function useCertificateChain(certificate: PkiItem | undefined, route: string): Chain | undefined {
  const dispatch = useAppDispatch();
  const isListLoading = useAppSelector((state) => state.certificate.isCertificatesLoading);
  const storesChangedAt = useAppSelector((state) => state.certificate.storesChangedAt);
  const [loaded, setLoaded] = useState<{ readonly of: string; readonly chain: Chain }>();
  // The record changes with each check, the certificate does not.
  const wanted = certificate && (certificate.hash ?? certificate.id ?? '');

  const show = useEffectEvent((chain: Chain, failure?: unknown) => {
    dispatch(notifyFailure(route, failure));
    const [own] = chain;
    const { hash, status, reason, isUnproven } = own ?? {};
    if (hash && status !== undefined) {
      // Lists say the same as the chain, at the same time.
      dispatch(certificatesActions.setUserCertsStatuses([{ hash, status, reason, isUnproven }]));
    }
    // Of the certificate itself more is known than its own text tells, such as whose it is.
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

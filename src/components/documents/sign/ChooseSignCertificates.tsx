/*
 * Shows the signer's certificate of a tab, or a search field while there is none. A certificate
 * picked in the search goes through the question about invalid ones and then into the tab's
 * settings, from where it comes back as a chip. Removing the chip clears the setting and brings
 * the search back, so the row holds one signer at most.
 */
import { certificatesActions } from '../../../store/certificates/certificatesSlice';
import { selectSigners } from '../../../store/certificates/lists';
import { documentsActions } from '../../../store/documents/documentsSlice';
import { type AppThunk, useAppDispatch, useAppSelector } from '../../../store/state';
import { selectFixedSettings } from '../../../store/webApi/commandTabs';
import { objectIsEmpty } from '../../../shared/objects';
import type { PkiItem } from '../../../types/pkiItem';
import { useTabRoute } from '../../shell/tabPlace';
import { CertificateChip } from './CertificateChip';
import { CertificateSearch } from './CertificateSearch';
import { FormRow } from './FormRow';
import { MchdSignBlock } from './MchdSignBlock';
import { useInvalidCertificateQuestion } from './useInvalidCertificateQuestion';

/**
 * Takes a single certificate, unlike the thunk for recipients, which passes a list.
 */
const choose =
  (route: string, cert: PkiItem): AppThunk =>
  (dispatch) => {
    const { setSelectedSignAndEncyptDocuments, changeSignCertificate } = documentsActions;
    dispatch(setSelectedSignAndEncyptDocuments({ fullRoute: route, signCertificate: true }));
    dispatch(changeSignCertificate({ index: route, cert }));
  };

/** Form row for the signer's certificate and the power of attorney. */
export function ChooseSignCertificates() {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const signers = useAppSelector(selectSigners);
  // The settings of the tab may be absent, which counts as no signer.
  const chosen = useAppSelector(({ documents }) => documents.processProps[route]?.signCertificate);
  // Profiles without a certificate store an empty object.
  const signer = objectIsEmpty(chosen) ? undefined : chosen;
  // The store changes in this callback, not at the click, so the hook can put its question in
  // between.
  const { choose: ask, question } = useInvalidCertificateQuestion((certificate) =>
    dispatch(choose(route, certificate)),
  );
  // With a signer set by a web service, the chip gets no `remove` and the search stays out of
  // reach.
  const isFixed = useAppSelector((state) => selectFixedSettings(state, route).signCertificate !== undefined);
  const showAll = (): void => {
    dispatch(
      certificatesActions.changeSettingsCertificatesPanel({
        show: true,
        title: 'Сертификат подписи',
        typeCertificates: ['MY'],
        addCert: signer ? [signer] : [],
        typeOperation: 'processSign',
      }),
    );
  };
  // The question is rendered outside the condition, so it does not depend on whether the chip or
  // the search is shown.
  return (
    <FormRow label="Подписать" end={<MchdSignBlock />}>
      {signer ? (
        <CertificateChip
          certificate={signer}
          remove={
            isFixed
              ? undefined
              : () => dispatch(documentsActions.changeSignCertificate({ index: route, remove: true }))
          }
        />
      ) : (
        <CertificateSearch certificates={signers} choose={ask} showAll={showAll} />
      )}
      {question}
    </FormRow>
  );
}

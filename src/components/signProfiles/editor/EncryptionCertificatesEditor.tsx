/*
 * Connects the encryption part of the profile draft to its form sections. The draft and its index
 * come from useProfileDraft, and edits are dispatched with that index, so the new values return
 * through the next render. The certificates are listed one per line and also handed to
 * CertificateNames as the section's summary, while the algorithm, encoding and file deletion are
 * left to EncryptionParamsEditor.
 */
import { Trash2 } from 'lucide-react';
import { certificatesActions } from '../../../store/certificates/certificatesSlice';
import { signProfilesActions } from '../../../store/signProfiles/signProfilesSlice';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { selectIsProviderMissing } from '../../../store/user/selectors';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { FormSection } from '../../common/fields/FormSection';
import { LinkButton } from '../../common/actions/LinkButton';
import { CertificateLine } from '../CertificateLine';
import { EncryptionParamsEditor } from '../EncryptionParamsEditor';
import { CertificateNames } from './CertificateNames';
import { useProfileDraft } from './useProfileDraft';

const {
  changeCertificateEntryptInProfile,
  changeEncryptionAlgorithm,
  changeFileEncoding,
  changeSourceFileDeleting,
} = signProfilesActions;

/** Form sections for the recipients' certificates and the encryption settings of a profile. */
export function EncryptionCertificatesEditor() {
  const dispatch = useAppDispatch();
  const isProviderMissing = useAppSelector(selectIsProviderMissing);
  const { index, draft } = useProfileDraft();
  // A draft without a list is treated like one with an empty list.
  const { selectedCertificatesOfEncryption: chosen = [] } = draft;
  // A missing provider empties the display only; the list in the draft stays, and the lines return
  // with the provider.
  const shown = isProviderMissing ? [] : chosen;

  // Opens the selection panel and does nothing else; no chosen certificate comes back to this
  // function. Unlike the signer's chooser, it also lists the 'AddressBook' store, not just 'MY'.
  const chooseCertificates = (): void => {
    dispatch(
      certificatesActions.changeSettingsCertificatesPanel({
        show: true,
        title: 'Сертификат шифрования',
        typeCertificates: ['MY', 'AddressBook'],
        typeOperation: 'encryption',
      }),
    );
  };

  // An empty list gives no summary. In the remove action, key is the index of the profile, not the
  // position of the certificate, which is why the certificate itself is sent along.
  return (
    <>
      <FormSection
        title="Сертификат шифрования"
        summary={shown.length > 0 && <CertificateNames certificates={shown} />}
      >
        {shown.map((certificate) => (
          <CertificateLine key={certificate.hash ?? certificate.id} certificate={certificate}>
            <AppIconButton
              title="Удалить"
              icon={<Trash2 />}
              clickAction={() =>
                dispatch(changeCertificateEntryptInProfile({ key: index, removeCert: certificate }))
              }
            />
          </CertificateLine>
        ))}
        <LinkButton onClick={chooseCertificates} sx={{ minHeight: 32 }}>
          Выбрать сертификаты
        </LinkButton>
      </FormSection>
      <EncryptionParamsEditor
        folds
        encryptionAlgorithm={draft.encryptionAlgorithm}
        fileEncoding={draft.fileEncoding}
        deleteSourceFiles={draft.deleteSourceFiles}
        handleChangeEncryptionAlgorithm={(encryptionAlgorithm) =>
          dispatch(changeEncryptionAlgorithm({ index, encryptionAlgorithm }))
        }
        handleChangeFileEncoding={(fileEncoding) => dispatch(changeFileEncoding({ index, fileEncoding }))}
        handleChangeSourceFileDeleting={() => dispatch(changeSourceFileDeleting(index))}
      />
    </>
  );
}

/*
 * Shows the signer's certificate with edit and remove buttons, or a link to choose one when there
 * is nothing to show. Both the edit button and the link call openChangeCertificate, so the caller
 * needs one way to open its chooser. The button pair is exported because the power of attorney
 * line in the profile editor uses it too.
 */
import { Pencil, Trash2 } from 'lucide-react';
import type { ReactNode } from 'react';
import { useAppSelector } from '../../store/state';
import { selectIsProviderMissing } from '../../store/user/selectors';
import type { PkiItem } from '../../types/pkiItem';
import { AppIconButton } from '../common/actions/AppIconButton';
import { FormSection } from '../common/fields/FormSection';
import { LinkButton } from '../common/actions/LinkButton';
import { CertificateLine } from './CertificateLine';

interface SignCertificateEditCardProps {
  readonly signCertificate: PkiItem | undefined;
  readonly openChangeCertificate: () => void;
  readonly removeSignCert: () => void;
  /** The power of attorney, in forms that have one. */
  readonly children?: ReactNode;
}

/** Form section for the signer's certificate. The caller stores the choice. */
export function SignCertificateEditCard({
  signCertificate,
  openChangeCertificate,
  removeSignCert,
  children,
}: SignCertificateEditCardProps) {
  // While the provider is missing, a chosen certificate is replaced by the link, but the caller's
  // value stays untouched.
  const isProviderMissing = useAppSelector(selectIsProviderMissing);
  // An item without an id counts as no choice. The children follow in either case.
  return (
    <FormSection title="Сертификат подписи и доверенность">
      {signCertificate?.id && !isProviderMissing ? (
        <CertificateLine certificate={signCertificate}>
          <EditAndRemove edit={openChangeCertificate} remove={removeSignCert} />
        </CertificateLine>
      ) : (
        <LinkButton onClick={openChangeCertificate} sx={{ minHeight: 32 }}>
          Выбрать сертификат
        </LinkButton>
      )}
      {children}
    </FormSection>
  );
}

/**
 * The remove action runs on click without a confirmation step here.
 */
export const EditAndRemove = ({
  edit,
  editTitle = 'Редактировать',
  remove,
}: {
  readonly edit: () => void;
  readonly editTitle?: string;
  readonly remove: () => void;
}) => (
  <span style={{ display: 'flex', gap: 6 }}>
    <AppIconButton title={editTitle} icon={<Pencil />} clickAction={edit} />
    <AppIconButton title="Удалить" icon={<Trash2 />} clickAction={remove} />
  </span>
);

/*
 * Shows the signer's certificate read-only as a card, or the text "Не выбран" if the item is
 * undefined, has no id, or the provider is missing; the stored choice is left as it is.
 */
import { useAppSelector } from '../../store/state';
import { selectIsProviderMissing } from '../../store/user/selectors';
import type { PkiItem } from '../../types/pkiItem';
import { PanelSection } from '../common/panels/PanelSection';
import { CertificateCard } from './CertificateCard';

export function SignCertificateView({
  selectedCertificateOfSign: certificate,
}: {
  readonly selectedCertificateOfSign: PkiItem | undefined;
}) {
  const isProviderMissing = useAppSelector(selectIsProviderMissing);
  return (
    <PanelSection title="Сертификат подписи">
      {certificate?.id && !isProviderMissing ? <CertificateCard certificate={certificate} /> : 'Не выбран'}
    </PanelSection>
  );
}

/*
 * Shows the encryption certificates and parameters of a profile, read-only.
 */
import { useAppSelector } from '../../../store/state';
import { selectIsProviderMissing } from '../../../store/user/selectors';
import type { SignProfile } from '../../../types/signProfile';
import { Facts } from '../../common/panels/Facts';
import { CertificateCard } from '../CertificateCard';
import { PanelSection } from '../../common/panels/PanelSection';
import { TickLine } from '../../common/fields/TickLine';
import { ALGORITHMS, FILE_ENCODINGS, keyOrFirst } from '../texts';

export function EncryptionCertificatesView({ profile }: { readonly profile: SignProfile }) {
  const isProviderMissing = useAppSelector(selectIsProviderMissing);
  // A profile without a list is treated like one with an empty list. Certificates that are chosen
  // are also replaced by the "not chosen" text while the provider is missing, so that text does
  // not prove the list is empty. A certificate's hash serves as its React key, and its id steps in
  // when there is no hash.
  const { selectedCertificatesOfEncryption: chosen = [], encryptionAlgorithm, fileEncoding } = profile;
  return (
    <>
      <PanelSection title="Сертификаты шифрования">
        {chosen.length > 0 && !isProviderMissing
          ? chosen.map((certificate) => (
              <CertificateCard key={certificate.hash ?? certificate.id} certificate={certificate} />
            ))
          : 'Сертификаты не выбраны'}
      </PanelSection>
      <PanelSection title="Параметры шифрования">
        <Facts
          rows={[
            ['Алгоритм шифрования', ALGORITHMS[keyOrFirst(ALGORITHMS, encryptionAlgorithm)]],
            ['Кодировка файлов', FILE_ENCODINGS[keyOrFirst(FILE_ENCODINGS, fileEncoding)]],
          ]}
        />
        {profile.deleteSourceFiles && <TickLine label="Удалить файлы после шифрования" checked disabled />}
      </PanelSection>
    </>
  );
}

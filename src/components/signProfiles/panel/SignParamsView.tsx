/*
 * Shows the signing certificate and signature parameters of a profile, read-only, with defaults in
 * place of missing values.
 */
import type { SignProfile } from '../../../types/signProfile';
import { Facts } from '../../common/panels/Facts';
import { PanelSection } from '../../common/panels/PanelSection';
import { SignCertificateView } from '../SignCertificateView';
import { keyOrFirst, SIGN_ENCODINGS, SIGN_TYPES } from '../texts';
import { needsTimestamp } from '../timestampErrors';
import { TimestampSwitches } from '../TimestampSwitches';

export function SignParamsView({ profile }: { readonly profile: SignProfile }) {
  // The default standard replaces only undefined. The file extension is treated more broadly
  // below: an empty one also becomes "sig", so the row reads ".sig". For standards that need a
  // timestamp, the switches show fixed values and not settings from the profile.
  const { signatureStandard = 'CAdES-BES', signatureEncoding, signType, signatureExtension } = profile;
  return (
    <>
      <SignCertificateView selectedCertificateOfSign={profile.selectedCertificateOfSign} />
      <PanelSection title="Параметры подписи">
        <Facts
          rows={[
            ['Стандарт подписи', signatureStandard],
            ['Кодировка подписи', SIGN_ENCODINGS[keyOrFirst(SIGN_ENCODINGS, signatureEncoding)]],
            ['Вид подписи', SIGN_TYPES[keyOrFirst(SIGN_TYPES, signType)]],
            ['Формат файла подписи', `.${signatureExtension || 'sig'}`],
          ]}
        />
      </PanelSection>
      {needsTimestamp(signatureStandard) && (
        <PanelSection title="Штампы времени">
          <TimestampSwitches settings={{ timestampOnSign: true, timestampOnData: false }} disabled />
        </PanelSection>
      )}
    </>
  );
}

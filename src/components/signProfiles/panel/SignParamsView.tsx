import type { SignProfile } from '../../../types/signProfile';
import { Facts } from '../../common/panels/Facts';
import { PanelSection } from '../../common/panels/PanelSection';
import { SignCertificateView } from '../SignCertificateView';
import { knownIn, SIGN_ENCODINGS, SIGN_TYPES } from '../texts';
import { needsStamp } from '../timestampErrors';
import { TimestampSwitches } from '../TimestampSwitches';

export function SignParamsView({ profile }: { readonly profile: SignProfile }) {
  const { signatureStandard = 'CAdES-BES', signatureEncoding, signType, signatureExtension } = profile;
  return (
    <>
      <SignCertificateView selectedCertificateOfSign={profile.selectedCertificateOfSign} />
      <PanelSection title="Параметры подписи">
        <Facts
          rows={[
            ['Стандарт подписи', signatureStandard],
            ['Кодировка подписи', SIGN_ENCODINGS[knownIn(SIGN_ENCODINGS, signatureEncoding)]],
            ['Вид подписи', SIGN_TYPES[knownIn(SIGN_TYPES, signType)]],
            ['Формат файла подписи', `.${signatureExtension || 'sig'}`],
          ]}
        />
      </PanelSection>
      {needsStamp(signatureStandard) && (
        <PanelSection title="Штампы времени">
          <TimestampSwitches settings={{ timestampOnSign: true, timestampOnData: false }} disabled />
        </PanelSection>
      )}
    </>
  );
}

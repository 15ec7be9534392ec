import { styled } from '@mui/material/styles';
import { emptyTimestampSettings } from '../../shared/certificates/emptyTimestampSettings';
import type { ProcessSettings } from '../../types/documents';
import type { TimestampSettings } from '../../types/processing';
import { FieldRow } from '../common/fields/FieldRow';
import { FormSection } from '../common/fields/FormSection';
import { InputField } from '../common/fields/InputField';
import { PasswordField } from '../common/fields/PasswordField';
import { TickLine } from '../common/fields/TickLine';
import { TimestampSwitches } from './TimestampSwitches';
import { hasStamp, needsStamp, timestampErrors } from './timestampErrors';

const ADDRESS = 'https://';

const WIDE = '@container services (min-width: 1100px)';

/** Side by side in a container "services" that has the room. */
const Services = styled('div')({
  [WIDE]: {
    display: 'flex',
    alignItems: 'start',
    columnGap: 32,
    '& > .switches': { width: 230 },
    '& > .addresses': { flex: 1, paddingTop: 0 },
    '& > .proxy': { marginTop: 22 },
  },
});

/** All in one line there. */
const Addresses = styled(FieldRow)({ [WIDE]: { '&& > *': { flexBasis: 0 } } });

interface TimestampSettingsFormProps {
  readonly signatureStandard: string | undefined;
  readonly settings: TimestampSettings | undefined;
  /** Gets the whole record with every change. */
  readonly saveSettings?: (settings: TimestampSettings) => void;
  readonly disabled?: boolean;
  /** Of a sign tab: its runs need all that the proxy asks for. */
  readonly processProps?: ProcessSettings;
}

/** Time stamps of a signature, and the services that they and the proofs of validity come from. */
export function TimestampSettingsForm({
  signatureStandard,
  settings: given,
  saveSettings,
  disabled,
  processProps,
}: TimestampSettingsFormProps) {
  const isRequired = needsStamp(signatureStandard);
  const settings = {
    ...emptyTimestampSettings(),
    ...given,
    // The standard decides, whatever the record says.
    ...(isRequired && { timestampOnSign: true, timestampOnData: false }),
  };
  const errors = timestampErrors(settings, {
    isStampNeeded: hasStamp(signatureStandard, settings),
    isProxyNeeded: isRequired && Boolean(processProps?.settingsCAdES?.useProxy),
  });
  const change = (changes: TimestampSettings): void => saveSettings?.({ ...settings, ...changes });
  const field = (name: 'TSP' | 'OCSP' | 'proxyAdress' | 'proxyPort' | 'proxyLogin' | 'proxyPassword') => ({
    value: settings[name] ?? '',
    error: disabled ? undefined : errors[name],
    disabled,
    // A password may begin with a blank, an address does not.
    onChange: (text: string) => change({ [name]: name === 'proxyPassword' ? text : text.trim() }),
  });
  const offersStatus = isRequired && signatureStandard !== 'CAdES-T';

  return (
    <FormSection title="Штампы времени">
      <Services>
        <div className="switches">
          <TimestampSwitches
            settings={settings}
            disabled={isRequired || disabled}
            toggle={(name) => change({ [name]: !settings[name] })}
          />
        </div>
        <Addresses className="addresses">
          <InputField
            label="Служба штампов времени (TSP)"
            width={312}
            placeholder={ADDRESS}
            {...field('TSP')}
          />
          {offersStatus && (
            <InputField
              label="Служба онлайн статусов (OCSP)"
              width={312}
              placeholder={ADDRESS}
              {...field('OCSP')}
            />
          )}
        </Addresses>
        <div className="proxy">
          <TickLine
            label="Использовать прокси-сервер"
            checked={settings.useProxy}
            disabled={disabled}
            onChange={() => change({ useProxy: !settings.useProxy })}
          />
        </div>
      </Services>
      {settings.useProxy && (
        <Addresses>
          <InputField
            label="Адрес прокси-сервера"
            width={484}
            placeholder={ADDRESS}
            {...field('proxyAdress')}
          />
          <InputField label="Порт" width={144} {...field('proxyPort')} />
          <InputField label="Логин" width={312} {...field('proxyLogin')} />
          <PasswordField label="Пароль" width={312} {...field('proxyPassword')} />
        </Addresses>
      )}
    </FormSection>
  );
}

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
import { hasTimestamp, needsTimestamp, timestampErrors } from './timestampErrors';

const ADDRESS = 'https://';

const WIDE = '@container services (min-width: 1100px)';

/** Shows its children side by side if the surrounding container "services" is wide enough. */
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

/** Shows all fields in one line if the container is wide enough. */
const Addresses = styled(FieldRow)({ [WIDE]: { '&& > *': { flexBasis: 0 } } });

interface TimestampSettingsFormProps {
  readonly signatureStandard: string | undefined;
  readonly settings: TimestampSettings | undefined;
  /** Called after each change, with all settings. */
  readonly saveSettings?: (settings: TimestampSettings) => void;
  readonly disabled?: boolean;
  /** All settings of a signing tab, where the data of the proxy must be complete. Undefined in the profile editor. */
  readonly processProps?: ProcessSettings;
}

/** Form section for time stamps, and for the TSP and OCSP services that a signature needs. */
export function TimestampSettingsForm({
  signatureStandard,
  settings: given,
  saveSettings,
  disabled,
  processProps,
}: TimestampSettingsFormProps) {
  const isRequired = needsTimestamp(signatureStandard);
  const settings = {
    ...emptyTimestampSettings(),
    ...given,
    // Some standards always have a time stamp on the signature, whatever the stored settings say.
    ...(isRequired && { timestampOnSign: true, timestampOnData: false }),
  };
  const errors = timestampErrors(settings, {
    isStampNeeded: hasTimestamp(signatureStandard, settings),
    isProxyNeeded: isRequired && Boolean(processProps?.settingsCAdES?.useProxy),
  });
  const change = (changes: TimestampSettings): void => saveSettings?.({ ...settings, ...changes });
  const field = (name: 'TSP' | 'OCSP' | 'proxyAdress' | 'proxyPort' | 'proxyLogin' | 'proxyPassword') => ({
    value: settings[name] ?? '',
    error: disabled ? undefined : errors[name],
    disabled,
    // Passwords may begin or end with a space, addresses may not.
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

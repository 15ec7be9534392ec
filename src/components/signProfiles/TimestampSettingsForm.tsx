import FormControlLabel from '@mui/material/FormControlLabel';
import Switch from '@mui/material/Switch';
import { emptyTimestampSettings } from '../../store/signProfiles/defaultProfile';
import type { ProcessSettings } from '../../types/documents';
import type { TimestampSettings } from '../../types/processing';
import { FieldRow } from '../common/FieldRow';
import { FormSection } from '../common/FormSection';
import { InputField } from '../common/InputField';
import { PasswordField } from '../common/PasswordField';
import { TickLine } from '../common/TickLine';
import { hasStamp, needsStamp, timestampErrors } from './timestampErrors';

const ADDRESS = 'https://';

interface TimestampSettingsFormProps {
  readonly signatureStandard: string | undefined;
  readonly settings: TimestampSettings | undefined;
  /** Gets the whole record with every change. */
  readonly saveSettings?: (settings: TimestampSettings) => void;
  readonly disabled?: boolean;
  /** Of a sign tab: its runs need all that the proxy asks for. */
  readonly processProps?: ProcessSettings;
  /** Leaves the two switches. */
  readonly hiddenForm?: boolean;
}

/** Time stamps of a signature, and the services that they and the proofs of validity come from. */
export function TimestampSettingsForm({
  signatureStandard,
  settings: given,
  saveSettings,
  disabled,
  processProps,
  hiddenForm,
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
  const toggle = (name: 'timestampOnSign' | 'timestampOnData' | 'useProxy') => ({
    checked: settings[name],
    onChange: () => change({ [name]: !settings[name] }),
  });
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
      <div style={{ display: 'flex', flexWrap: 'wrap', gap: '0 48px' }}>
        {(
          [
            ['timestampOnSign', 'Штамп времени на подпись'],
            ['timestampOnData', 'Штамп времени на данные'],
          ] as const
        ).map(([name, label]) => (
          <FormControlLabel
            key={name}
            label={label}
            control={<Switch {...toggle(name)} sx={{ mr: 1 }} />}
            disabled={isRequired || disabled}
            sx={{ height: 32, m: 0, color: settings[name] ? undefined : 'text.secondary' }}
          />
        ))}
      </div>
      {!hiddenForm && (
        <>
          <FieldRow>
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
          </FieldRow>
          <TickLine label="Использовать прокси-сервер" {...toggle('useProxy')} disabled={disabled} />
          {settings.useProxy && (
            <FieldRow>
              <InputField
                label="Адрес прокси-сервера"
                width={504}
                placeholder={ADDRESS}
                {...field('proxyAdress')}
              />
              <InputField label="Порт" width={120} {...field('proxyPort')} />
              <InputField label="Логин" width={312} {...field('proxyLogin')} />
              <PasswordField label="Пароль" width={312} {...field('proxyPassword')} />
            </FieldRow>
          )}
        </>
      )}
    </FormSection>
  );
}

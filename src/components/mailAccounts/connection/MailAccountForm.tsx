import ToggleButton from '@mui/material/ToggleButton';
import ToggleButtonGroup from '@mui/material/ToggleButtonGroup';
import { useId } from 'react';
import { ENCRYPTIONS } from '../../../constants/mailProviders';
import type { ConnectionFailure } from '../../../store/mail/accounts/testConnection';
import { ChoiceField } from '../../common/fields/ChoiceField';
import { FieldFrame } from '../../common/fields/FieldFrame';
import { FormSection } from '../../common/fields/FormSection';
import { InputField } from '../../common/fields/InputField';
import { PasswordField } from '../../common/fields/PasswordField';
import type { ConnectionErrors, ConnectionValues } from './connectionForm';
import { Fields } from './Fields';
import { FormNote } from './FormNote';

const PASSWORD_HINT =
  'Укажите обычный пароль или пароль приложения, который создается в настройках аккаунта почтового сервиса';
const LOGIN_HINT =
  'Для некоторых почтовых серверов требуется обязательное наличие логина для отправки писем. Логин может совпадать с адресом почты или являться его первой частью до знака @';

const CHOICES = Object.fromEntries(Object.values(ENCRYPTIONS).map((label) => [label, label]));
const PROTOCOLS = { imap: 'IMAP', pop: 'POP3' } as const;
const USUAL = {
  imap: { server: 'imap.example.ru', port: '993' },
  pop: { server: 'pop.example.ru', port: '995' },
} as const;

const withReason = (text: string, { reason }: ConnectionFailure): string =>
  reason ? `${text}\n${reason}` : text;

interface MailAccountFormProps {
  readonly values: ConnectionValues;
  readonly errors: ConnectionErrors;
  readonly change: (changes: Partial<ConnectionValues>) => void;
  /** The account exists already, so its address, login and protocol cannot be changed. */
  readonly isStored?: boolean;
  /** Reason why the last connection test failed. */
  readonly failure?: ConnectionFailure;
}

/** Fields for the login and the servers of a mail account. */
export function MailAccountForm({ values, errors, change, isStored, failure }: MailAccountFormProps) {
  const protocolId = useId();
  const field = (name: keyof ConnectionValues) => ({
    value: values[name],
    error: errors[name],
    inputProps: { name },
    onChange: (text: string) => change({ [name]: text }),
  });
  const encryption = (name: 'incomingEncryption' | 'outgoingEncryption') => (
    <ChoiceField
      label="Шифрование"
      value={values[name]}
      choices={CHOICES}
      onChange={(chosen) => change({ [name]: chosen })}
    />
  );
  const usual = USUAL[values.protocol];
  return (
    <>
      {failure?.side === 'auth' && (
        <FormNote text={withReason('Ошибка авторизации. Проверьте параметры учетных данных.', failure)} />
      )}
      <FormSection title="Учетные данные">
        <Fields>
          <InputField
            label="Электронная почта"
            type="email"
            placeholder="name@example.ru"
            autoFocus={!isStored}
            disabled={isStored}
            {...field('mail')}
          />
          <div className="wide">
            <PasswordField label="Пароль" hint={PASSWORD_HINT} {...field('password')} />
          </div>
        </Fields>
      </FormSection>
      {failure?.side === 'connect' && (
        <FormNote
          text={withReason(
            'Ошибка соединения. Проверьте параметры подключения или соединение с интернетом.',
            failure,
          )}
        />
      )}
      <FormSection title="Сервер входящей почты">
        <Fields>
          <InputField label="Адрес сервера" placeholder={usual.server} {...field('incomingServer')} />
          <InputField label="Порт" placeholder={usual.port} {...field('incomingPort')} />
          {encryption('incomingEncryption')}
          <FieldFrame label="Протокол" id={protocolId} disabled={isStored}>
            <ToggleButtonGroup
              exclusive
              fullWidth
              aria-labelledby={protocolId}
              disabled={isStored}
              value={values.protocol}
              onChange={(_, protocol: ConnectionValues['protocol'] | null) => {
                if (protocol) change({ protocol });
              }}
            >
              {Object.entries(PROTOCOLS).map(([protocol, label]) => (
                <ToggleButton key={protocol} value={protocol}>
                  {label}
                </ToggleButton>
              ))}
            </ToggleButtonGroup>
          </FieldFrame>
        </Fields>
      </FormSection>
      <FormSection title="Сервер исходящей почты">
        <Fields>
          <InputField label="Адрес сервера" placeholder="smtp.example.ru" {...field('outgoingServer')} />
          <InputField label="Порт" placeholder="465" {...field('outgoingPort')} />
          {encryption('outgoingEncryption')}
          <InputField label="Логин" hint={LOGIN_HINT} disabled={isStored} {...field('login')} />
        </Fields>
      </FormSection>
    </>
  );
}

import type {
  CertificateRequestTemplate,
  KeyUsageName,
  RequestNameField,
  UsageEntry,
} from '../types/certificates';
import { keyUsageLocalize, OidsData } from './certificateNames';

/** Attributes of the subject name, by short name: OID, maximum length, label. */
const FIELDS = {
  CN: ['2.5.4.3', 64, 'Общее имя'],
  SN: ['2.5.4.4', 40, 'Фамилия'],
  GN: ['2.5.4.42', 64, 'Имя Отчество'],
  O: ['2.5.4.10', 64, 'Организация'],
  OU: ['2.5.4.11', 64, 'Подразделение'],
  T: ['2.5.4.12', 64, 'Должность'],
  C: ['2.5.4.6', 2, 'Страна/регион'],
  S: ['2.5.4.8', 128, 'Область'],
  L: ['2.5.4.7', 128, 'Город'],
  STREET: ['2.5.4.9', 60, 'Адрес'],
  E: ['1.2.840.113549.1.9.1', 128, 'Адрес E-Mail'],
  OGRN: ['1.2.643.100.1', 13, 'ОГРН'],
  OGRNIP: ['1.2.643.100.5', 15, 'ОГРНИП'],
  SNILS: ['1.2.643.100.3', 11, 'СНИЛС'],
  INN: ['1.2.643.3.131.1.1', 12, 'ИНН физического лица'],
  'ИНН ЮЛ': ['1.2.643.100.4', 10, 'ИНН юридического лица'],
} as const;

type FieldName = keyof typeof FIELDS;

const field = (Name: FieldName, ProhibitEmpty: boolean): RequestNameField => {
  const [Oid, Length, LocalizedName] = FIELDS[Name];
  const isCountry = Name === 'C';
  return {
    Oid,
    Name,
    Length,
    LocalizedName,
    SettingsValues: isCountry ? ['RU'] : [],
    DefaultValue: isCountry ? 'RU' : null,
    ProhibitAnyValue: false,
    ProhibitChange: isCountry,
    ProhibitEmpty,
  };
};

/** A "*" after the name marks a required field. */
const fields = (...names: readonly (FieldName | `${FieldName}*`)[]): readonly RequestNameField[] =>
  names.map((name) => field(name.replace('*', '') as FieldName, name.endsWith('*')));

/** In the order in which the form shows them. */
const KEY_USAGES: readonly KeyUsageName[] = [
  'cRLSign',
  'dataEncipherment',
  'decipherOnly',
  'digitalSignature',
  'encipherOnly',
  'keyAgreement',
  'keyEncipherment',
  'keyCertSign',
  'nonRepudiation',
];

const usages = (on: readonly KeyUsageName[], locked: readonly KeyUsageName[] = []): readonly UsageEntry[] =>
  KEY_USAGES.map((Name) => ({
    Name,
    LocalizedName: keyUsageLocalize[Name]!,
    DefaultValue: on.includes(Name),
    ProhibitChange: locked.includes(Name),
  }));

export type KeyPurpose = 'Sign' | 'Encrypt' | 'SignAndEncrypt';

const FOR_BOTH: readonly KeyUsageName[] = [
  'dataEncipherment',
  'digitalSignature',
  'keyAgreement',
  'keyEncipherment',
  'nonRepudiation',
];

/**
 * Key usages for templates that do not specify any: they depend on the purpose that the user chooses. Each purpose has a list of
 * usages that are selected by default, and a list of usages that the user cannot change.
 */
export const KEY_USAGE_SETS: Readonly<Record<KeyPurpose, readonly UsageEntry[]>> = {
  Sign: usages(
    ['digitalSignature', 'keyAgreement', 'nonRepudiation'],
    ['dataEncipherment', 'decipherOnly', 'encipherOnly', 'keyAgreement', 'keyEncipherment'],
  ),
  Encrypt: usages(
    ['dataEncipherment', 'keyAgreement', 'keyEncipherment'],
    ['cRLSign', 'decipherOnly', 'digitalSignature', 'nonRepudiation'],
  ),
  SignAndEncrypt: usages(FOR_BOTH, ['decipherOnly']),
};

const extendedUsage = (Name: string, LocalizedName: string, DefaultValue: boolean): UsageEntry => ({
  Name,
  LocalizedName,
  DefaultValue,
  ProhibitChange: false,
});

const Extensions: CertificateRequestTemplate['Extensions'] = {
  ExtendedKeyUsage: [
    extendedUsage('1.3.6.1.5.5.7.3.1', 'Проверка подлинности сервера', false),
    extendedUsage('1.3.6.1.5.5.7.3.2', 'Проверка подлинности клиента', true),
    extendedUsage('1.3.6.1.5.5.7.3.3', 'Подпись кода', false),
    extendedUsage('1.3.6.1.5.5.7.3.4', 'Защита электронной почты', true),
  ],
  certificatePolicies: {
    DefaultValue: '',
    ProhibitChange: false,
    SettingsValues: OidsData.map(({ oid }) => oid),
  },
};

const withUsages = {
  Extensions: { KeyUsage: usages(FOR_BOTH), ...Extensions },
  MarkExportable: false,
};

export const BUILTIN_REQUEST_TEMPLATES: { readonly TEMPLATES: readonly CertificateRequestTemplate[] } = {
  TEMPLATES: [
    {
      FriendlyName: 'Шаблон по умолчанию',
      Description: 'Пользователь - Шаблон по умолчанию',
      RDN: fields('CN*', 'O', 'L', 'S', 'C', 'E'),
      Extensions,
    },
    {
      FriendlyName: 'Сертификат КЭП индивидуального предпринимателя',
      Description: 'Индивидуальный предприниматель',
      RDN: fields('CN*', 'O', 'C', 'S', 'L', 'OGRNIP*', 'SNILS*', 'E', 'INN*'),
      ...withUsages,
    },
    {
      FriendlyName: 'Сертификат КЭП физического лица',
      Description: 'Физическое лицо',
      RDN: fields('CN*', 'O', 'C', 'S', 'L', 'E', 'SNILS*', 'INN*'),
      ...withUsages,
    },
    {
      FriendlyName: 'Сертификат КЭП юридического лица',
      Description: 'Юридическое лицо (должностное лицо)',
      RDN: fields(
        ...(['CN*', 'SN', 'GN', 'O', 'C', 'S*', 'L*', 'STREET*', 'T', 'OGRN*', 'SNILS', 'INN*'] as const),
        ...(['ИНН ЮЛ*', 'E'] as const),
      ),
      ...withUsages,
    },
    {
      FriendlyName: 'Шаблон с расширенным списком полей',
      Description: 'Пользователь (расширенное число полей)',
      RDN: fields(
        ...(['CN*', 'SN', 'GN', 'E', 'T', 'O', 'OU', 'OGRN', 'OGRNIP', 'SNILS', 'INN', 'ИНН ЮЛ'] as const),
        ...(['C', 'S', 'L', 'STREET'] as const),
      ),
      ...withUsages,
    },
  ],
};

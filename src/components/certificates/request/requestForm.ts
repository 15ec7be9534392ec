import { OidsData } from '../../../constants/certificateNames';
import { KEY_USAGE_SETS, type KeyPurpose } from '../../../constants/requestTemplates';
import { ownerFieldError } from '../../../shared/certificates/ownerFieldError';
import type {
  CertificateKeyParams,
  CertificateRequestParams,
  CertificateRequestTemplate,
  RequestNameField,
  UsageEntry,
} from '../../../types/certificates';
import type { SystemInformation } from '../../../types/systemInformation';

type Template = CertificateRequestTemplate;
export type ProviderInfo = NonNullable<SystemInformation['providerInfo']>;

/**
 * Texts and ticks that the user has entered, by field name. They are kept when the template changes. Fields without an entry have
 * their default value.
 */
export type Typed<Value = string | boolean> = Readonly<Record<string, Value>>;

const nameOfOid = (oid: string): string => oid.replaceAll('.', '_');

/**
 * Returns "2_5_4_11" for the first field with OID 2.5.4.11, and "2_5_4_11.2" for the second, such as a department within a
 * department.
 */
export const namesOfFields = (oids: readonly string[]): readonly string[] =>
  oids.map((oid, place) => {
    const before = oids.slice(0, place).filter((other) => other === oid).length;
    return before === 0 ? nameOfOid(oid) : `${nameOfOid(oid)}.${before + 1}`;
  });

export interface OwnerField extends RequestNameField {
  /** Key of the field's value in `Typed` and in the request. */
  readonly name: string;
}

export function ownerFields({ RDN }: Template): readonly OwnerField[] {
  const names = namesOfFields(RDN.map(({ Oid }) => Oid));
  return RDN.map((field, place) => ({ ...field, name: names[place]! }));
}

/** Returns the entered value. Locked fields always have the preset one, because the entry may belong to another template. */
const valueOf = <Value extends string | boolean>(
  typed: Typed,
  name: string,
  preset: Value,
  isLocked = false,
): Value => (isLocked ? preset : ((typed[name] as Value | undefined) ?? preset));

const isGiven = ({ DefaultValue, ProhibitChange }: OwnerField): boolean =>
  Boolean(ProhibitChange && DefaultValue);

export const ownerValue = (owner: Typed<string>, field: OwnerField): string =>
  valueOf(owner, field.name, field.DefaultValue ?? '', isGiven(field));

/**
 * Returns the error in a field, if any. Values fixed by the template are not checked: the user cannot correct them, and templates
 * for test certificates may have invalid ones.
 */
export const ownerError = (owner: Typed<string>, field: OwnerField): string | undefined =>
  isGiven(field) ? undefined : ownerFieldError(field, ownerValue(owner, field));

/** How the identity of the applicant was verified, with the codes for the request. */
const IDENTIFICATION_KINDS: Readonly<Record<string, string>> = {
  'Не указан': '4',
  'Личное присутствие': '0',
  'С использованием квалифицированной ЭП': '1',
  'Электронный документ, удостоверяющий личность': '2',
  'С использованием сведений из ЕСИА и ЕБС': '3',
};
export const identificationKinds = Object.keys(IDENTIFICATION_KINDS);

const NO_POLICY = 'Не указаны';

/** Checkbox for one permitted use of the key or certificate. */
export interface UsageRow {
  readonly name: string;
  readonly label: string;
  /** Key of the checkbox in `Typed`. */
  readonly key: string;
  readonly isOn: boolean;
  readonly isLocked: boolean;
}

/** Text field for one certificate extension. */
export interface TextRow {
  readonly name: keyof CertificateKeyParams;
  readonly label: string;
  readonly value: string;
  readonly isLocked: boolean;
}

/** Contents of the page "Параметры ключа", with values from the user, the template or the crypto provider. */
export interface KeyForm {
  readonly identificationKind: string;
  readonly algorithm: string;
  readonly purpose: KeyPurpose;
  /** The user may choose the purpose of the key, because the template has no key usages. */
  readonly isPurposeOpen: boolean;
  readonly containerName: string;
  readonly isExportable: boolean;
  readonly isExportLocked: boolean;
  readonly signTool?: TextRow;
  readonly policy: string;
  readonly policies: readonly string[];
  readonly further: readonly TextRow[];
  readonly usages: readonly UsageRow[];
  readonly extendedUsages: readonly UsageRow[];
}

/** Returns the name of the checkbox for a key usage in `Typed`. Each purpose of the key has its own set of checkboxes. */
const usageKey = (purpose: KeyPurpose, name: string): string => `${purpose}.${name}`;

/** Ticks `keyCertSign` for a self-signed certificate, and unticks it for others, which sign no certificates. */
export const withSelfSigned = (typed: Typed, isSelfSigned: boolean): Typed => ({
  ...typed,
  ...Object.fromEntries(
    Object.keys(KEY_USAGE_SETS).map((purpose) => [
      usageKey(purpose as KeyPurpose, 'keyCertSign'),
      isSelfSigned,
    ]),
  ),
});

export function keyForm(template: Template, typed: Typed, provider: ProviderInfo): KeyForm {
  const { Extensions, MarkExportable = false } = template;
  const isPurposeOpen = !Extensions.KeyUsage;
  const purpose = isPurposeOpen ? valueOf<KeyPurpose>(typed, 'purpose', 'SignAndEncrypt') : 'SignAndEncrypt';
  const usageRow = (entry: UsageEntry, key: string): UsageRow => ({
    name: nameOfOid(entry.Name),
    label: entry.LocalizedName,
    key,
    isOn: valueOf(typed, key, entry.DefaultValue ?? false, entry.ProhibitChange),
    isLocked: entry.ProhibitChange ?? false,
  });
  const policies = policiesOf(template, provider);
  const wanted = [typed.policy, policies.preset].find((one) => policies.offered.includes(String(one)));
  return {
    identificationKind: valueOf(typed, 'identificationKind', identificationKinds[0]!),
    algorithm: valueOf(typed, 'algorithm', 'zode2012-256'),
    purpose,
    isPurposeOpen,
    containerName: valueOf(typed, 'containerName', ''),
    isExportable: valueOf(typed, 'export', MarkExportable, MarkExportable),
    isExportLocked: MarkExportable,
    ...textsOf(template, typed, provider),
    policy: wanted ? String(wanted) : NO_POLICY,
    policies: policies.offered,
    usages: (Extensions.KeyUsage ?? KEY_USAGE_SETS[purpose]).map((entry) =>
      usageRow(entry, usageKey(purpose, entry.Name)),
    ),
    extendedUsages: (Extensions.ExtendedKeyUsage ?? []).map((entry) => usageRow(entry, entry.Name)),
  };
}

const classOf = (oid: string): string => OidsData.find((one) => one.oid === oid)?.description ?? oid;

function policiesOf({ Extensions: { certificatePolicies } }: Template, { cspSecurityLvl }: ProviderInfo) {
  // Finds "класс средства ЭП KC1" for the level "KC1". Some providers have no level.
  const own = OidsData.find(({ description }) => description.split(' ')[3] === cspSecurityLvl)?.description;
  const { DefaultValue, SettingsValues } = certificatePolicies ?? {};
  const offered = certificatePolicies ? (SettingsValues ?? []).map(classOf) : own ? [own] : [];
  return { offered: [NO_POLICY, ...offered], preset: DefaultValue ? classOf(DefaultValue) : own };
}

function textsOf(
  { Extensions }: Template,
  typed: Typed,
  provider: ProviderInfo,
): Pick<KeyForm, 'signTool' | 'further'> {
  const { subjectAltName, subjectSignTool, issuerSignTool, privateKeyUsagePeriod } = Extensions;
  const text = (name: keyof CertificateKeyParams, label: string, preset = '', isLocked = false): TextRow => ({
    name,
    label,
    value: valueOf(typed, name, preset, isLocked),
    isLocked,
  });
  const ownTool = provider.isCspAvailable
    ? `Криптопровайдер Кворвекс (версия ${provider.cspVersion})`
    : undefined;
  return {
    signTool:
      subjectSignTool || ownTool
        ? text(
            'subjectSignTool',
            'Средство электронной подписи владельца',
            subjectSignTool?.DefaultValue || ownTool,
            subjectSignTool?.ProhibitChange,
          )
        : undefined,
    further: [
      ...(subjectAltName
        ? [
            text(
              'subjectAltName',
              'Дополнительное имя субъекта',
              subjectAltName.DefaultValue,
              subjectAltName.ProhibitChange,
            ),
          ]
        : []),
      // The lines are separated by a backslash and "n", not by line breaks.
      ...(issuerSignTool?.DefaultValue ?? '')
        .split('\\n')
        .flatMap((line, index) =>
          issuerSignTool
            ? text(
                `issuerSignTool_${index + 1}` as 'issuerSignTool_1',
                `Средство электронной подписи и УЦ издателя, ${index + 1}`,
                line,
                issuerSignTool.ProhibitChange,
              )
            : [],
        ),
      ...(privateKeyUsagePeriod
        ? [
            text(
              'privateKeyUsagePeriod',
              'Период использования закрытого ключа',
              privateKeyUsagePeriod.DefaultValue,
            ),
          ]
        : []),
    ],
  };
}

/** Returns the contents of the request. Values that were entered for fields of other templates are left out. */
export const requestParams = (
  template: Template,
  owner: Typed<string>,
  form: KeyForm,
): Pick<CertificateRequestParams, 'certificateRequests' | 'CRKeyParametres'> => ({
  certificateRequests: Object.fromEntries(
    ownerFields(template).map((field) => [field.name, ownerValue(owner, field)]),
  ),
  CRKeyParametres: {
    identificationKind: IDENTIFICATION_KINDS[form.identificationKind],
    algorithm: form.algorithm,
    containerName: form.containerName,
    export: form.isExportable,
    certificatePolicies: form.policy === NO_POLICY ? '' : form.policy,
    ...Object.fromEntries(
      [...(form.signTool ? [form.signTool] : []), ...form.further].map(({ name, value }) => [name, value]),
    ),
    ...Object.fromEntries([...form.usages, ...form.extendedUsages].map(({ name, isOn }) => [name, isOn])),
  },
});

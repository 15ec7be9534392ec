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

/** What the user has typed and ticked, by name. It outlives a change of the template; what is not there is preset. */
export type Typed<Value = string | boolean> = Readonly<Record<string, Value>>;

const nameOfOid = (oid: string): string => oid.replaceAll('.', '_');

/** "2_5_4_11" for the first field 2.5.4.11, "2_5_4_11.2" for the second: departments stand in departments. */
export const namesOfFields = (oids: readonly string[]): readonly string[] =>
  oids.map((oid, place) => {
    const before = oids.slice(0, place).filter((other) => other === oid).length;
    return before === 0 ? nameOfOid(oid) : `${nameOfOid(oid)}.${before + 1}`;
  });

export interface OwnerField extends RequestNameField {
  /** Under which its value is kept and sent. */
  readonly name: string;
}

export function ownerFields({ RDN }: Template): readonly OwnerField[] {
  const names = namesOfFields(RDN.map(({ Oid }) => Oid));
  return RDN.map((field, place) => ({ ...field, name: names[place]! }));
}

/** What is locked is as the template says, whatever was typed for another one. */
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

/** What the user has to put right. What is given he could not: it may be the number of a certificate for tests. */
export const ownerError = (owner: Typed<string>, field: OwnerField): string | undefined =>
  isGiven(field) ? undefined : ownerFieldError(field, ownerValue(owner, field));

/** How the applicant proved who he is, with the codes of the request. */
const IDENTIFICATION_KINDS: Readonly<Record<string, string>> = {
  'Не указан': '4',
  'Личное присутствие': '0',
  'С использованием квалифицированной ЭП': '1',
  'Электронный документ, удостоверяющий личность': '2',
  'С использованием сведений из ЕСИА и ЕБС': '3',
};
export const identificationKinds = Object.keys(IDENTIFICATION_KINDS);

const NO_POLICY = 'Не указаны';

/** A tick for what the key or the certificate may be used for. */
export interface UsageRow {
  readonly name: string;
  readonly label: string;
  /** Under which the tick is kept. */
  readonly key: string;
  readonly isOn: boolean;
  readonly isLocked: boolean;
}

/** An extension that is a text. */
export interface TextRow {
  readonly name: keyof CertificateKeyParams;
  readonly label: string;
  readonly value: string;
  readonly isLocked: boolean;
}

/** The page "Параметры ключа", each value as the user, the template or the provider has it. */
export interface KeyForm {
  readonly identificationKind: string;
  readonly algorithm: string;
  readonly purpose: KeyPurpose;
  /** The template leaves open what the key is for. */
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

/** The name under which the tick of a key usage is kept: each purpose of the key has its own. */
const usageKey = (purpose: KeyPurpose, name: string): string => `${purpose}.${name}`;

/** Only a certificate that signs itself has to sign certificates. */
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
  // "класс средства ЭП KC1" for the level "KC1"; a provider need not have a class.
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
      // The lines are parted by these two characters, not by a line end.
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

/** What is sent: the fields that the form shows, not those that were typed for another template. */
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

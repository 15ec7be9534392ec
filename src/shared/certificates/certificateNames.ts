import { NameProperties } from '../../constants/certificateNames';
import type { StampDataKey, StampRequisite } from '../../types/pdfStamp';
import type { PkiItem } from '../../types/pkiItem';
import { assertNever } from '../assertNever';
import { shortDate } from '../text/dates';
import { foldText } from '../text/foldText';

const ZODE_KEYS = ['1.2.643.7.1.1.1.1', '1.2.643.7.1.1.1.2', '1.2.643.2.2.19'];

export const isNotRSA = (oid?: string): boolean => oid !== undefined && ZODE_KEYS.includes(oid);

/** Splits a line "KEY=value" of a certificate's name. The value may contain "=" too. */
function keyAndValue(line: string): [key: string, value: string] {
  const [key = ''] = line.split('=', 1);
  return [key, line.slice(key.length + 1)];
}

/** Returns the lines "KEY=value" whose key is in `labels`, as label and value. */
export function getPairWithValues(
  lines: readonly string[],
  labels: Readonly<Record<string, string>>,
): [label: string, value: string][] {
  return lines.flatMap((line) => {
    const [key, value] = keyAndValue(line);
    const label = Object.hasOwn(labels, key) ? labels[key] : undefined;
    return label ? [[label, value] as [string, string]] : [];
  });
}

/**
 * Returns the parts of the owner's name as label and value, the common name first. Lines without a known key get an empty label.
 */
export function subjectRows({ subjectName = '' }: PkiItem): [label: string, value: string][] {
  const lines = subjectName.split(/\r?\n/).filter(Boolean).toReversed();
  const isCommonName = (line: string): boolean => line.startsWith('CN=');
  return [...lines.filter(isCommonName), ...lines.filter((line) => !isCommonName(line))].map((line) => {
    if (!line.includes('=')) return ['', line];
    const [key, value] = keyAndValue(line);
    return [Object.hasOwn(NameProperties, key) ? NameProperties[key]! : '', value];
  });
}

/**
 * Returns surname and given names of the person who may use a certificate of an organisation. Empty if the certificate is in the
 * name of that person.
 */
function personNameOf(certificate: PkiItem): string {
  const parts = partsOf(certificate);
  const name = ['SN', 'G'].flatMap((key) => parts.get(key)?.trim() || []).join(' ');
  return isNamed(certificate, name) ? '' : name;
}

/** Like `personNameOf`, with the person's position. */
export function personOf(certificate: PkiItem): string {
  const name = personNameOf(certificate);
  return name && [name, partsOf(certificate).get('T')].filter(Boolean).join(', ');
}

const partsOf = ({ subjectName = '' }: PkiItem): ReadonlyMap<string, string> =>
  new Map(subjectName.split(/\r?\n/).map(keyAndValue));

function isNamed({ subjectFriendlyName = '' }: PkiItem, name: string): boolean {
  const known = new Set(foldText(subjectFriendlyName).split(' '));
  return foldText(name)
    .split(' ')
    .every((word) => !word || known.has(word));
}

/**
 * Returns what distinguishes certificates with the same name: the person in a certificate of an organisation, or the organisation
 * in a certificate of a person.
 */
export function ownerDetail(certificate: PkiItem): string {
  const person = personOf(certificate);
  if (person || ['CA', 'ROOT'].includes(certificate.category ?? '')) return person;
  const firm = partsOf(certificate).get('O')?.trim() ?? '';
  return isNamed(certificate, firm) ? '' : firm;
}

/** Describes a certificate in a question to the user, so that they can tell it from others of the same owner. */
export function certificateInWords(certificate: PkiItem): string {
  const { subjectFriendlyName = '', category, notAfter } = certificate;
  const detail = ownerDetail(certificate);
  // A certificate request is stored as a certificate that expires after a minute, so its end date means nothing.
  const end = category !== 'Request' && shortDate(notAfter);
  return `${subjectFriendlyName}${detail && ` (${detail})`}${end ? `, годен до ${end}` : ''}`;
}

/**
 * Like `certificateInWords`, for several certificates. Adds the serial number if another certificate in `list` has the same
 * description.
 */
export function certificatesInWords(
  certificates: readonly PkiItem[],
  list: readonly PkiItem[],
): readonly string[] {
  const owners = new Map<string, Set<string | undefined>>();
  for (const certificate of list) {
    const words = certificateInWords(certificate);
    owners.set(words, (owners.get(words) ?? new Set()).add(certificate.hash));
  }
  return certificates.map((certificate) => {
    const words = certificateInWords(certificate);
    const isOnlyOne = (owners.get(words)?.size ?? 0) < 2;
    return isOnlyOne ? words : `${words}, серийный номер ${certificate.serial}`;
  });
}

const NOT_GIVEN = 'Не указано';

/** Reads any property of a certificate, because stored stamps may name properties that `StampDataKey` lacks. */
function ownText(certificate: PkiItem, name: string): string {
  const value = Object.hasOwn(certificate, name) ? certificate[name as keyof PkiItem] : undefined;
  return value ? String(value) : NOT_GIVEN;
}

export function getPdfCertRequisiteValueByDataKey(
  certificate: PkiItem | undefined,
  dataKey?: StampDataKey,
): string {
  if (!certificate || !dataKey) return NOT_GIVEN;
  const subject = (certificate.subjectName ?? '').split(/\r?\n/).map(keyAndValue);
  switch (dataKey) {
    case 'signTime':
      return 'Будет использовано системное время';
    case 'validityTimeSpan':
      return `с ${shortDate(certificate.notBefore)} по ${shortDate(certificate.notAfter)}`;
    case 'jobPosition':
      return subject.find(([key]) => key === 'T')?.[1] || NOT_GIVEN;
    case 'location':
      return (
        subject
          .filter(([key]) => ['S', 'L', 'STREET'].includes(key))
          .map(([, value]) => value)
          .join(', ') || NOT_GIVEN
      );
    case 'subjectFriendlyName':
      return (
        [certificate.subjectFriendlyName, personNameOf(certificate)].filter(Boolean).join(', ') || NOT_GIVEN
      );
    case 'serial':
    case 'organizationName':
    case 'issuerFriendlyName':
      return certificate[dataKey] || NOT_GIVEN;
    default:
      return assertNever(dataKey, ownText(certificate, dataKey));
  }
}

/** Returns title and value of each line that the printed stamp shows. */
export function getPdfCertInfo(
  certificate: PkiItem | undefined,
  requisites: readonly StampRequisite[],
): [title: string, value: string][] {
  return requisites
    .filter(({ isEnabled }) => isEnabled)
    .map(({ title, dataKey, isUsedEditedValue, editedValue = '' }): [string, string] => [
      title,
      isUsedEditedValue ? editedValue : getPdfCertRequisiteValueByDataKey(certificate, dataKey),
    ])
    .filter(([, value]) => value && value !== NOT_GIVEN);
}

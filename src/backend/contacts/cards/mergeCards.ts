import {
  componentsOf,
  propertiesOf,
  structuredProperty,
  textOf,
  type VCard,
  type VCardProperty,
} from '../../../../platform/vcard/VCard';
import { phoneNumber } from './convertVcardToLocalContacts';
import type { FieldOfCard } from './localContactsTovCard';
import { organizationOf } from './organization';
import { certificateIn } from './readCertificates';

/**
 * Returns the card that replaces `oldCard` on the server. Properties that the contact does not show, or that the user has not
 * changed, stay as they were, including parameters such as TYPE=HOME.
 */
export function mergeUnsupportedFieldsFromOldCardToNewCard(newCard: VCard, oldCard: VCard): VCard {
  const shown = oldCard.filter((one) => isShown(one, oldCard));
  const isNameKept = propertiesOf(newCard, 'N').some((one) => shown.some((old) => isSame(old, one)));
  const left = new Set(shown);
  return [
    ...newCard.map((one) => {
      const before = shown.find(({ name }) => name === one.name);
      if (before && (one.name === 'UID' || (one.name === 'FN' && isNameKept))) return before;
      // The same number may occur twice, for phone and fax, so each old property is used only once.
      const kept = [...left].find((old) => isSame(old, one));
      if (kept) left.delete(kept);
      return kept ?? corrected(one, newCard, shown) ?? withHiddenParts(one, before);
    }),
    ...oldCard.filter((old) => !shown.includes(old) && !isReplaced(old, newCard)),
  ];
}

/**
 * Which of several properties with the same name a contact shows, for example all TEL, but only the first TITLE. With `single`,
 * the contact may be unable to show the property, such as a birthday without a year, so the card keeps it until there is a new
 * one.
 */
type Shown = 'all' | 'first' | 'certificates' | 'single';

const PROPERTIES: Readonly<Record<FieldOfCard, Readonly<Record<string, Shown>>>> = {
  surname: { N: 'all', FN: 'all' },
  UID: { UID: 'all' },
  organization: { ORG: 'first' },
  title: { TITLE: 'first' },
  mobileNumber: { TEL: 'all' },
  emailArr: { EMAIL: 'all' },
  address: { ADR: 'first' },
  birthday: { BDAY: 'single' },
  note: { NOTE: 'first' },
  photo: { PHOTO: 'single' },
  certificates: { KEY: 'certificates' },
};
const SHOWN = new Map(Object.values(PROPERTIES).flatMap((ofField) => Object.entries(ofField)));

function isShown(one: VCardProperty, card: VCard): boolean {
  const shown = SHOWN.get(one.name);
  if (shown === 'certificates') return certificateIn(one) !== undefined;
  return shown === 'all' || (shown === 'first' && propertiesOf(card, one.name)[0] === one);
}

const isReplaced = ({ name }: VCardProperty, newCard: VCard): boolean =>
  SHOWN.get(name) === 'single' && propertiesOf(newCard, name).length > 0;

/** Indexes of the parts of a structured value that a contact shows. */
const SHOWN_PARTS: Readonly<Record<string, readonly number[]>> = { N: [0, 1, 2], ADR: [2, 3, 4, 5] };

const isSame = (old: VCardProperty, one: VCardProperty): boolean =>
  old.name === one.name && (meaningOf(old) === meaningOf(one) || hasUnitsInName(old, one));

/**
 * Whether only the format of the company name differs. Earlier versions stored company and units together, as in "Завод;Продажи",
 * which must not count as a change by the user.
 */
const hasUnitsInName = (old: VCardProperty, one: VCardProperty): boolean =>
  one.name === 'ORG' && textOf(one) === componentsOf(old).join(';') && componentsOf(one).length === 1;

function meaningOf(one: VCardProperty): string {
  const parts = SHOWN_PARTS[one.name];
  if (parts) return parts.map((part) => componentsOf(one)[part]?.trim() ?? '').join('\n');
  if (one.name === 'KEY') return certificateIn(one)?.thumbprint ?? one.value;
  const text = textOf(one).trim();
  if (one.name === 'TEL') return phoneNumber(text);
  return one.name === 'ORG' ? JSON.stringify(organizationOf([one])) : text;
}

/** If the user has edited a phone number or e-mail address in place, the new value keeps the type and label of the old one. */
function corrected(one: VCardProperty, newCard: VCard, shown: VCard): VCardProperty | undefined {
  if (one.name !== 'TEL' && one.name !== 'EMAIL') return undefined;
  const now = propertiesOf(newCard, one.name);
  const then = propertiesOf(shown, one.name);
  const old = now.length === then.length ? then[now.indexOf(one)] : undefined;
  if (!old || now.some((other) => isSame(old, other))) return undefined;
  // Drop the type of the old value, which may have been a URI: "tel:+7-495-123-45-67".
  const { VALUE: _, ...parameters } = old.parameters;
  return { ...old, parameters, value: one.value };
}

/** Keeps the parts that the contact does not show, such as the title in a name or the country in an address. */
function withHiddenParts(one: VCardProperty, before: VCardProperty | undefined): VCardProperty {
  const parts = SHOWN_PARTS[one.name];
  if (!parts || !before) return one;
  const [changed, old] = [componentsOf(one), componentsOf(before)];
  const merged = changed.map((text, part) => (parts.includes(part) ? text : (old[part] ?? text)));
  return { ...before, value: structuredProperty(one.name, merged).value };
}

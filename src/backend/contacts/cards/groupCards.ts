import { property, propertiesOf, textOf, type VCard } from '../../../../platform/vcard/VCard';

/** vCard 3.0 has no groups, so some address books use their own properties for them. */
const KINDS = ['KIND', 'X-ADDRESSBOOKSERVER-KIND'];
const MEMBERS = ['MEMBER', 'X-ADDRESSBOOKSERVER-MEMBER'];

/** Whether the card is a group. Such a card lists the UIDs of its members. */
export const isGroupCard = (card: VCard): boolean =>
  card.some((one) => KINDS.includes(one.name) && textOf(one).toLowerCase() === 'group');

export const groupCard = (UID: string, name: string, members: readonly string[]): VCard => [
  property('UID', UID),
  property('FN', name),
  property('KIND', 'group'),
  ...members.map((member) => property('MEMBER', `urn:uuid:${member}`)),
];

/** Removes a prefix such as "urn:uuid:", that is everything up to the last colon. */
const bareUid = (text: string): string => text.slice(text.lastIndexOf(':') + 1);

export const membersOf = (card: VCard): string[] =>
  card.filter(({ name }) => MEMBERS.includes(name)).map((one) => bareUid(textOf(one)));

export function uidOf(card: VCard): string | undefined {
  const [uid] = propertiesOf(card, 'UID').map((one) => bareUid(textOf(one)).trim());
  return uid || undefined;
}

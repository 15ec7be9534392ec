import { property, propertiesOf, textOf, type VCard } from '../../../../platform/vcard/VCard';

/** Some address books write 3.0 cards, which know no groups, with names of their own. */
const KINDS = ['KIND', 'X-ADDRESSBOOKSERVER-KIND'];
const MEMBERS = ['MEMBER', 'X-ADDRESSBOOKSERVER-MEMBER'];

/** A group of contacts is a card of its own, which names its members by their UIDs. */
export const isGroupCard = (card: VCard): boolean =>
  card.some((one) => KINDS.includes(one.name) && textOf(one).toLowerCase() === 'group');

export const groupCard = (UID: string, name: string, members: readonly string[]): VCard => [
  property('UID', UID),
  property('FN', name),
  property('KIND', 'group'),
  ...members.map((member) => property('MEMBER', `urn:uuid:${member}`)),
];

/** What stands behind "urn:uuid:", or the whole of another UID. */
const bareUid = (text: string): string => text.slice(text.lastIndexOf(':') + 1);

export const membersOf = (card: VCard): string[] =>
  card.filter(({ name }) => MEMBERS.includes(name)).map((one) => bareUid(textOf(one)));

export function uidOf(card: VCard): string | undefined {
  const [uid] = propertiesOf(card, 'UID').map((one) => bareUid(textOf(one)).trim());
  return uid || undefined;
}

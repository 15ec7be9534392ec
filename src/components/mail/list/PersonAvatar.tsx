import { selectNamedFinder } from '../../../store/mail/drafts/peopleByAddress';
import { useAppSelector } from '../../../store/state';
import { ListAvatar } from '../../common/icons/ListAvatar';
import { selectKnownPeople } from './rowPeople';

interface PersonAvatarProps {
  /** Name in the letter, which is used if the person is not in an address book. */
  readonly name?: string;
  readonly email: string;
  /** The person's entry in the letter. Its name tells apart contacts with the same address. */
  readonly entry: string;
  readonly size?: number;
}

/** Avatar of a sender or recipient, with the same initials and colour everywhere. */
export function PersonAvatar({ name, email, entry, size }: PersonAvatarProps) {
  const known = useAppSelector((state) => selectKnownPeople(state).get(email.toLowerCase())?.contact);
  const named = useAppSelector(selectNamedFinder)(entry);
  return <ListAvatar contact={named ?? known ?? { name, email }} size={size} />;
}

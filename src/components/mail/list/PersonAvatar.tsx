import { selectNamedFinder } from '../../../store/mail/drafts/peopleByAddress';
import { useAppSelector } from '../../../store/state';
import { ListAvatar } from '../../common/icons/ListAvatar';
import { selectKnownPeople } from './rowPeople';

interface PersonAvatarProps {
  /** As a letter names the person: an address book may know better. */
  readonly name?: string;
  readonly email: string;
  /** His entry in the letter, which tells him apart from others with his address. */
  readonly entry: string;
  readonly size?: number;
}

/** Whoever writes or gets a letter: the same initials and colour wherever he is shown. */
export function PersonAvatar({ name, email, entry, size }: PersonAvatarProps) {
  const known = useAppSelector((state) => selectKnownPeople(state).get(email.toLowerCase())?.contact);
  const named = useAppSelector(selectNamedFinder)(entry);
  return <ListAvatar contact={named ?? known ?? { name, email }} size={size} />;
}

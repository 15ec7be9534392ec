import { useAppSelector } from '../../../store/state';
import { ListAvatar } from '../../common/ListAvatar';
import { selectKnownPeople } from './rowPeople';

interface PersonAvatarProps {
  /** As a letter names the person: an address book may know better. */
  readonly name?: string;
  readonly email: string;
  readonly size?: number;
}

/** Whoever writes or gets a letter: the same initials and colour wherever he is shown. */
export function PersonAvatar({ name, email, size }: PersonAvatarProps) {
  const known = useAppSelector((state) => selectKnownPeople(state).get(email.toLowerCase())?.contact);
  return <ListAvatar contact={known ?? { name, email }} size={size} />;
}

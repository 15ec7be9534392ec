import { AVATAR_SHADE_LIST } from '../../constants/appearance';
import theme from '../../constants/theme.json';

/** Background and letter colour of a contact's avatar; the same address always gets the same pair. */
export function getAvatarStyle(email: string): { readonly backgroundColor: string; readonly color: string } {
  const shade = email.length % AVATAR_SHADE_LIST.length;
  const hash = [...email].reduce((sum, letter) => (sum * 31 + letter.codePointAt(0)!) % 1_000_003, shade);
  const pairs = theme.look.avatar;
  const [backgroundColor, color] = pairs[hash % pairs.length] as [string, string];
  return { backgroundColor, color };
}

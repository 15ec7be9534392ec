import { styled } from '@mui/material/styles';
import { Check, TriangleAlert } from 'lucide-react';
import { getAvatarStyle } from '../../../shared/contacts/getAvatarStyle';
import { isLeftOut } from '../../../shared/mail/mailAccounts';
import type { MailAccountRecord } from '../../../types/mailAccount';

const Circle = styled('span')(({ theme: { look, palette, typography } }) => ({
  flexShrink: 0,
  display: 'grid',
  placeItems: 'center',
  width: 24,
  height: 24,
  borderRadius: '50%',
  '&.leftOut, & > .choose': { color: palette.background.paper, backgroundColor: look.icon.hover },
  '& > span': { ...typography.caption, fontWeight: 600 },
  '& svg': { color: 'inherit !important' },
  // Shown under the pointer, by a list in which another account can be chosen.
  '& > .choose': { display: 'none' },
  'li:not(.chosen) > .entry:hover &': {
    '& > *': { display: 'none' },
    '& > .choose': { display: 'grid', placeItems: 'center', width: 24, height: 24, borderRadius: '50%' },
  },
}));

/** An account by its first letter in a colour of its own, or a mark when its server is not asked any more. */
export function AccountAvatar({ account }: { readonly account: MailAccountRecord }) {
  const { name = '', mail } = account.mailAccountConnectionParams;
  const isUnreachable = isLeftOut(account);
  return (
    <Circle
      aria-hidden
      className={isUnreachable ? 'leftOut' : undefined}
      style={isUnreachable ? undefined : getAvatarStyle(mail)}
    >
      {isUnreachable ? <TriangleAlert size={14} /> : <span>{[...name][0]?.toUpperCase()}</span>}
      <span className="choose">
        <Check size={14} />
      </span>
    </Circle>
  );
}
